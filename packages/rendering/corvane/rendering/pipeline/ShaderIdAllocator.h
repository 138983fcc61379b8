#pragma once
#include <vector>

#include "engine/graphics/PropertyId.h"

namespace Corvane::Rendering {

// Hands out the property ids of "name_0", "name_1" and so on, and after Reset the same ones again.
class ShaderIdAllocator {
 public:
  explicit ShaderIdAllocator(std::string name) : m_Name(std::move(name)) {}
  int Get() {
    if (m_Index == m_Ids.size()) m_Ids.push_back(rt::PropertyId(m_Name + "_" + std::to_string(m_Index)).value);
    return m_Ids[m_Index++];
  }
  void Reset() { m_Index = 0; }

 private:
  std::vector<int> m_Ids;
  size_t m_Index = 0;
  std::string m_Name;
};

}  // namespace Corvane::Rendering
