#pragma once
#include <string>
#include <vector>

#include "engine/crypto/Bytes.h"

// The tables of games, as they are written and as games load them.
//
// The text has a row a line, with commas between its cells; a cell in quotes may hold anything, a quote as two. The
// first line names the columns and is left out. Rows may be shorter than it: their last cells are empty then. A "#" in
// front makes a line a remark.
class TableSheet {
 public:
  // "_table/fruit.csv" is such a text. Games ask for "_table/fruit.bytes".
  static bool IsTable(std::string_view name) { return name.starts_with("_table/") && name.ends_with(".csv"); }
  static std::string GetPackedName(std::string_view name);

  // The first line that a table must have because the system itself reads it; empty for a game's own tables.
  static std::string_view GetRequiredColumns(std::string_view name);

  // InvalidDataException with the line for what no game could read.
  static rt::Bytes Pack(std::string_view text, std::string_view requiredColumns);
};
