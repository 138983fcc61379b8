#pragma once
#include <string>
#include <vector>

#include "engine/core/Object.h"

namespace Hotfix::Table {

// The base of a table's rows: one object of such a class for each row, made when somebody asks for it.
//
//   class Fruit : public Hotfix::Table::BaseSheet { RT_OBJECT(Fruit)
//     int32_t GetPropertyCount() const override { return 2; }
//     void SetValues(const std::vector<std::string>& cells) override {
//       KEY = Finder::ToInt(cells[0]);  Names = Finder::ToStringArray(cells[1]);
//     }
class BaseSheet : public rt::Object {
  RT_OBJECT(BaseSheet)
 public:
  // How many columns the class takes.
  virtual int32_t GetPropertyCount() const = 0;
  virtual int32_t GetRowCount() const { return 0; }
  virtual void SetValues(const std::vector<std::string>& cells) = 0;
};

}  // namespace Hotfix::Table
