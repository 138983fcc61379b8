/*
 * Decodes the bytes of a table into rows of text cells, and turns a row into an object only when
 * it is asked for. Append() reads a whole file into a bucket of its own and adds that bucket to
 * the others last. Both forms of Get() search the buckets in the order in which they came and make
 * the found row through GetInstance(), which keeps it for the next call. All() makes the rows of
 * all buckets and keeps the list, which a later Append() builds anew.
 */
#include "app-3d/hotfix-core/table/Sheet.h"

#include "engine/core/Describe.h"
#include "engine/core/text/Number.h"
#include "engine/core/text/Text.h"
#include "services/zqv/log/Log.h"

namespace Hotfix::Table {

RT_CLASS(BaseSheet);
RT_CLASS(Sheet);

namespace {

class CellReader {
 public:
  explicit CellReader(rt::ByteView bytes) : _rest(bytes) {}
  size_t GetRest() const { return _rest.size(); }

  int32_t ReadCount() { return int32_t(ReadNumber(4)); }
  std::string ReadCell() {
    auto bytes = Take(ReadNumber(2));
    const char* at = reinterpret_cast<const char*>(bytes.data());
    const char* end = at + bytes.size();
    std::string text;
    text.reserve(bytes.size());
    while (at < end) rt::AppendCharacter(text, rt::NextCharacter(at, end));
    return text;
  }

 private:
  std::span<const uint8_t> Take(size_t count) {
    // Checked first, because first() with a count beyond the end of a span is undefined.
    if (count > _rest.size()) throw rt::InvalidDataException("The table ends inside of a cell");
    auto taken = _rest.first(count);
    _rest = _rest.subspan(count);
    return taken;
  }
  uint32_t ReadNumber(size_t size) {
    uint32_t number = 0;
    size_t shift = 0;
    // The lowest byte comes first: the bytes 2 and 1 give 2 | 1 << 8 = 258.
    for (uint8_t byte : Take(size)) number |= uint32_t(byte) << shift++ * 8;
    return number;
  }
  std::span<const uint8_t> _rest;
};

}  // namespace

rt::Ref<BaseSheet> Sheet::Get(int32_t id) {
  for (Bucket& bucket : _buckets) {
    if (auto found = bucket.indexMap.find(id); found != bucket.indexMap.end())
      return GetInstance(bucket, found->second);
  }
  return nullptr;
}
rt::Ref<BaseSheet> Sheet::Get(const std::string& key) {
  for (Bucket& bucket : _buckets) {
    if (auto found = bucket.keyMap.find(key); found != bucket.keyMap.end()) return GetInstance(bucket, found->second);
  }
  return nullptr;
}
const std::vector<rt::Ref<BaseSheet>>& Sheet::All() {
  if (!_instances) UpdateInstances();
  return *_instances;
}

void Sheet::Append(rt::ByteView bytes) {
  CellReader reader(bytes);
  int32_t rows = reader.ReadCount(), columns = reader.ReadCount();
  // A cell takes two bytes at least, so no wrong number can ask for more memory than the file itself.
  if (rows < 0 || columns < 0 || (rows > 0 && columns == 0) ||
      uint64_t(rows) * uint64_t(columns) > reader.GetRest() / 2)
    throw rt::InvalidDataException("The table cannot have " + std::to_string(rows) + " rows of " +
                                   std::to_string(columns) + " columns");
  bool isConfig = _rowType.GetName() == "Config";
  Bucket bucket;
  for (int32_t row = 0; row < rows; ++row) {
    std::vector<std::string>& cells = bucket.rowContents.emplace_back();
    for (int32_t column = 0; column < columns; ++column) cells.push_back(reader.ReadCell());
    bucket.AddKey(cells[0], isConfig);
  }
  bucket.instances.resize(rows);
  // Until here only the local bucket has changed, so an exception above leaves the sheet as it
  // was.
  _buckets.push_back(std::move(bucket));
  RowCount += rows;
  if (_instances) UpdateInstances();
}

void Sheet::Bucket::AddKey(const std::string& key, bool isOnlyRow) {
  size_t row = rowContents.size() - 1;
  // Each row overwrites the one before it, so the last row of a file wins.
  if (isOnlyRow) {
    indexMap[0] = row;
    keyMap["0"] = row;
    return;
  }
  // The keys "007", "pear" and "3" get the ids 7, 1 and 3, since "pear" stands at place 1.
  int32_t id = rt::TryParse<int32_t>(key).value_or(int32_t(row));
  // Different keys can clash too: "1" in row 0 and "x" in row 1 both have the id 1.
  if (!indexMap.try_emplace(id, row).second || !keyMap.try_emplace(key, row).second)
    throw rt::ArgumentException("The table has the key " + key + " twice, or its id " + std::to_string(id), "key");
}

const rt::Ref<BaseSheet>& Sheet::GetInstance(Bucket& bucket, size_t row) {
  rt::Ref<BaseSheet>& instance = bucket.instances[row];
  // A row that Create() refuses stays null, so each request tries it again and logs the error
  // again.
  if (instance.IsNull()) instance = Create(bucket.rowContents[row]);
  return instance;
}
rt::Ref<BaseSheet> Sheet::Create(const std::vector<std::string>& cells) const {
  auto row = rt::Cast<BaseSheet>(_rowType.Make());
  // Compared before SetValues(), which may read cells by index without a check, as BaseSound does.
  if (row->GetPropertyCount() != int32_t(cells.size())) {
    ZQV::Log::Error("表格列数与类的字段数不相等: " + std::string(_rowType.GetFullName()));
    return nullptr;
  }
  row->SetValues(cells);
  return row;
}
void Sheet::UpdateInstances() {
  // Built aside, so that the old list stays if a row throws. Refused rows are in it as null.
  std::vector<rt::Ref<BaseSheet>> all;
  all.reserve(RowCount);
  for (Bucket& bucket : _buckets) {
    for (size_t row = 0; row < bucket.instances.size(); ++row) all.push_back(GetInstance(bucket, row));
  }
  _instances = std::move(all);
}

}  // namespace Hotfix::Table
