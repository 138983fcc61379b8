#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "foundation/ksjson/KSJsonOptions.h"

namespace Kestrum::Brio {

// Lays compact JSON out on several lines: members and plain items on lines of their own, objects of an array one behind
// the other. It looks at characters alone, and an apostrophe counts as a quote.
class KSJsonFormatter {
 public:
  KSJsonFormatter(std::string_view str, const KSJsonOptions& options);
  std::string Format();

 private:
  void OnStructure(char c);
  void NewLine();
  void MoveToNewLine();
  char PeekNext() const;
  char PeekPrevious() const;

  std::string_view _json;
  std::string _baseIndentStr;
  std::vector<char> _quoteStack;
  size_t _currentIndex = 0;
  int _indent = 0;
  std::string _builder;
};

}  // namespace Kestrum::Brio
