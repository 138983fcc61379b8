#pragma once
#include "saving/keelmoor/SharedCollections.h"

namespace Kestrum::Nimbo::SimWorld {

// Named tables that last as long as the process, or until the world drops them.
class InMemoryDatabase : public rt::Object {
  RT_OBJECT(InMemoryDatabase)
  // Makes an empty table where there is none. InvalidCastException where the name is that of a table of other types.
  template <class TKey, class TValue>
  rt::Ref<Keelmoor::Dictionary<TKey, TValue>> GetOrCreateTable(const std::string& tableName) {
    using Table = Keelmoor::Dictionary<TKey, TValue>;
    Entry& entry = _tables[tableName];
    if (entry.table.IsNull()) entry = {rt::New<Table>(), &rt::TypeOf<TKey>(), &rt::TypeOf<TValue>()};
    CheckTypes(tableName, entry, rt::TypeOf<TKey>(), rt::TypeOf<TValue>());
    return static_cast<Table*>(entry.table.Get());
  }
  bool HasTable(const std::string& tableName) const { return _tables.contains(tableName); }
  // Returns whether there was one.
  bool DropTable(const std::string& tableName) { return _tables.erase(tableName); }

 private:
  struct Entry {
    rt::Ref<rt::Object> table;
    const rt::Type* key = nullptr;
    const rt::Type* value = nullptr;
  };
  static void CheckTypes(const std::string& name, const Entry& entry, const rt::Type& key, const rt::Type& value);

  rt::OrderedMap<std::string, Entry> _tables;
};

}  // namespace Kestrum::Nimbo::SimWorld
