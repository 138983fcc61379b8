#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace rt {

// Header lines in their order. Names are compared without regard to case.
class HttpHeaders {
 public:
  HttpHeaders() = default;
  HttpHeaders(std::initializer_list<std::pair<std::string, std::string>> lines) : _lines(lines) {}

  void Add(std::string name, std::string value) { _lines.emplace_back(std::move(name), std::move(value)); }
  // Replaces what stood under the name.
  void Set(std::string name, std::string value);
  // Several lines of one name are joined with ", ".
  std::optional<std::string> Get(std::string_view name) const;
  void Clear() { _lines.clear(); }

  auto begin() const { return _lines.begin(); }
  auto end() const { return _lines.end(); }
  size_t size() const { return _lines.size(); }

 private:
  std::vector<std::pair<std::string, std::string>> _lines;
};

}  // namespace rt
