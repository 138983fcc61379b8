#pragma once
#include <optional>
#include <unordered_map>

#include "app-3d/hotfix-core/table/BaseSheet.h"
#include "engine/crypto/Bytes.h"

namespace Hotfix::Table {

// One table: the rows of a file, and of those appended later. The first file that has a row counts.
//
// A file holds the numbers of rows and columns, then all cells row after row, each as its length in two bytes and its
// text. The first column is the key; a key that is a number is also the row's id, else that is the row's place. The one
// table of settings, whose rows are of a class named "Config", has a single row with the id 0.
class Sheet : public rt::Object {
  RT_OBJECT(Sheet)
 public:
  explicit Sheet(const rt::Type& rowType) : _rowType(rowType) {}

  // Returns the row with this id or key. Returns null when no file has the row, or when the row has not as many columns
  // as its class.
  rt::Ref<BaseSheet> Get(int32_t id);
  rt::Ref<BaseSheet> Get(const std::string& key);
  // Returns the rows of all files, also the rows that Get() does not find behind others.
  const std::vector<rt::Ref<BaseSheet>>& All();
  int32_t GetRowCount() const { return RowCount; }

  // InvalidDataException for a broken file, ArgumentException for a key that it has twice; nothing is added then.
  void Append(rt::ByteView bytes);

 private:
  struct Bucket {
    std::vector<std::vector<std::string>> rowContents;
    std::vector<rt::Ref<BaseSheet>> instances;
    std::unordered_map<int32_t, size_t> indexMap;
    std::unordered_map<std::string, size_t> keyMap;

    void AddKey(const std::string& key, bool isOnlyRow);
  };
  const rt::Ref<BaseSheet>& GetInstance(Bucket& bucket, size_t row);
  rt::Ref<BaseSheet> Create(const std::vector<std::string>& cells) const;
  void UpdateInstances();

  const rt::Type& _rowType;
  std::vector<Bucket> _buckets;
  std::optional<std::vector<rt::Ref<BaseSheet>>> _instances;
  int32_t RowCount = 0;
};

}  // namespace Hotfix::Table
