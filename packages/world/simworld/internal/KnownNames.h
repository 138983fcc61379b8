#pragma once
#include <algorithm>
#include <string>
#include <vector>

namespace Kestrum::Nimbo::SimWorld {

// The names that a world knows of one kind of thing: the usual ones, and those that its game adds. Letter case counts.
class KnownNames {
 public:
  explicit KnownNames(std::vector<std::string> defaults) : _defaults(std::move(defaults)), _names(_defaults) {}
  const std::vector<std::string>& Get() const { return _names; }
  bool Contains(const std::string& name) const { return std::ranges::find(_names, name) != _names.end(); }
  void Reset() { _names = _defaults; }
  // One that is there already stays where it is.
  void Add(const std::string& name) {
    if (!Contains(name)) _names.push_back(name);
  }
  // Returns the name if it is known, else the other.
  const std::string& Fix(const std::string& name, const std::string& defaultName) const {
    return !name.empty() && Contains(name) ? name : defaultName;
  }

 private:
  const std::vector<std::string> _defaults;
  std::vector<std::string> _names;
};

}  // namespace Kestrum::Nimbo::SimWorld
