#pragma once
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

struct URegularExpression;

namespace rt {

// A regular expression, compiled once and usable on any thread. Its search looks anywhere in the text; a pattern that
// would run for more than a second or so ends in a TimeoutException.
//
//   static const rt::Regex line(R"(^(?<name>\S+):\s*(.*))", rt::Regex::kDotAll);
//   if (auto match = line.Match(text)) match->Get("name");
class Regex {
 public:
  enum Options { kNone = 0, kIgnoreCase = 1, kDotAll = 2, kMultiline = 4 };

  struct Found {
    // The whole match, then its groups in order; a group that took no part is empty.
    std::vector<std::string> groups;
    // A named group's text; ArgumentException where the pattern has no such group.
    const std::string& Get(std::string_view name) const;

   private:
    friend class Regex;
    const Regex* _regex = nullptr;
  };

  // ArgumentException for a malformed pattern.
  explicit Regex(std::string_view pattern, int options = kNone);
  Regex(const Regex&) = delete;

  bool IsMatch(std::string_view text) const;
  std::optional<Found> Match(std::string_view text) const;
  // Replaces every match. In the replacement $1, ${1} and ${name} are groups, $+ is the last group and $& the match; $`
  // and $' are what stands before and behind it, $_ is the whole text, and $$ one sign. Any other $ stands for itself.
  std::string Replace(std::string_view text, std::string_view replacement) const;

 private:
  std::shared_ptr<URegularExpression> _pattern;
};

}  // namespace rt
