/*
 * Turns a table of comma-separated text into the bytes that games load. Pack takes rows from a
 * RowReader one by one, checks them against the first row and the keys and ids seen so far, and
 * appends their cells to a buffer. The counts of rows and columns go in front at the end, once
 * they are known. The first mistake throws with its line, so no partial result leaves Pack.
 */
#include "tools/kestrum-pack/TableSheet.h"

#include <unordered_set>

#include "engine/core/Exception.h"
#include "engine/core/text/Number.h"
#include "engine/core/text/Text.h"

namespace {

using Row = std::vector<std::string>;

[[noreturn]] void Fail(int line, const std::string& problem) {
  throw rt::InvalidDataException(std::to_string(line) + ": " + problem);
}

// Holds a view and copies just the cells, so the text must outlive the reader. Remarks and blank
// lines are skipped between rows, but belong to the cell inside quotes.
class RowReader {
 public:
  explicit RowReader(std::string_view text) : _rest(text) {}

  // Of the row read last.
  int GetLine() const { return _line; }
  // False at the end.
  bool Read(Row& row) {
    while (!_rest.empty() && (_rest[0] == '#' || _rest[0] == '\r' || _rest[0] == '\n')) SkipLine();
    if (_rest.empty()) return false;
    _line = _nextLine;
    row.clear();
    do row.push_back(ReadCell());
    while (Take(','));
    Take('\r');
    if (!_rest.empty() && !Take('\n')) Fail(_line, "a comma is missing behind a quoted cell");
    ++_nextLine;
    return true;
  }

 private:
  bool Take(char c) {
    if (_rest.empty() || _rest[0] != c) return false;
    _rest.remove_prefix(1);
    return true;
  }
  void SkipLine() {
    // Without a line break find gives npos; the smaller size - 1 then removes just what is left.
    // The text must not be empty here.
    _rest.remove_prefix(std::min(_rest.find('\n'), _rest.size() - 1) + 1);
    ++_nextLine;
  }
  std::string ReadCell() {
    if (!Take('"')) {
      size_t end = std::min(_rest.find_first_of(",\r\n"), _rest.size());
      std::string cell(_rest.substr(0, end));
      _rest.remove_prefix(end);
      return cell;
    }
    std::string cell;
    for (;;) {
      size_t end = _rest.find('"');
      if (end == _rest.npos) Fail(_line, "a quote is missing at the end of a cell");
      cell += _rest.substr(0, end);
      _nextLine += int(std::ranges::count(_rest.substr(0, end), '\n'));
      _rest.remove_prefix(end + 1);
      if (!Take('"')) return cell;
      cell += '"';
    }
  }

  std::string_view _rest;
  int _line = 1, _nextLine = 1;
};

}  // namespace

std::string TableSheet::GetPackedName(std::string_view name) {
  // Cuts the last four characters without a look at them, so the name must have passed IsTable.
  return rt::ToLower(name.substr(0, name.size() - 4)) + ".bytes";
}

std::string_view TableSheet::GetRequiredColumns(std::string_view name) {
  const std::string packedName = GetPackedName(name);
  if (packedName == "_table/localization.bytes")
    return "KEY,ZH,ZHT,EN,JA,FR,RU,KO,AR,PT,ES,VI,ID,TH,DE,HI,IT,MS,PL,TR";
  if (packedName == "_table/voice.bytes") return "KEY,ZH,EN,ZHT,JA,FR,RU,KO,AR,PT,ES,VI,ID,TH,DE,HI,IT,MS,PL,TR";
  return {};
}

rt::Bytes TableSheet::Pack(std::string_view text, std::string_view requiredColumns) {
  RowReader reader(text);
  Row columns, row;
  if (!reader.Read(columns)) Fail(1, "the table is empty");
  if (!requiredColumns.empty() && rt::Join(",", columns) != requiredColumns)
    Fail(reader.GetLine(), "the columns must be " + std::string(requiredColumns) + "; cells may stay empty");
  rt::Bytes cells;
  int32_t rows = 0;
  std::unordered_set<std::string> keys;
  std::unordered_set<int32_t> ids;  // a key that is no number has the place of its row as id
  for (; reader.Read(row); ++rows) {
    if (row.size() > columns.size()) Fail(reader.GetLine(), "there are more cells than columns");
    if (!keys.insert(row[0]).second) Fail(reader.GetLine(), "the key \"" + row[0] + "\" is there twice");
    // Ids are checked here but not written. Keys "1" and "x" in the first two rows clash: "x" is
    // no number and gets its place, 1, counted from 0.
    const int32_t id = rt::TryParse<int32_t>(row[0]).value_or(rows);
    if (!ids.insert(id).second) Fail(reader.GetLine(), "the id " + std::to_string(id) + " is there twice");
    row.resize(columns.size());
    for (const std::string& cell : row) {
      if (cell.size() > UINT16_MAX) Fail(reader.GetLine(), "a cell is too long");
      // Low byte first: a length of 300 is written as 44, 1.
      cells.push_back(uint8_t(cell.size()));
      cells.push_back(uint8_t(cell.size() >> 8));
      cells.insert(cells.end(), cell.begin(), cell.end());
    }
  }
  rt::Bytes packed;
  for (int32_t count : {rows, int32_t(columns.size())}) {
    for (int shift = 0; shift < 32; shift += 8) packed.push_back(uint8_t(count >> shift));
  }
  packed.insert(packed.end(), cells.begin(), cells.end());
  return packed;
}
