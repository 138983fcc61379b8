#pragma once
#include "engine/core/Module.h"
#include "saving/stowbin-hybrid/UnloadableUnionFormatter.h"
#include "saving/stowbin-hybrid/internal/Formatter.h"

namespace Stowbin::Internal {

// A tag for the object's exact class, then the object as a record of that class. The table is changed only under a
// FormatterRegistry::Change.
class UnionFormatter final : public ClassFormatter {
 public:
  using Entry = Hybrid::UnloadableUnionFormatter::Entry;

  explicit UnionFormatter(const rt::Type& type) : _type(type) { Reset(); }
  void WriteObject(Writer& writer, rt::Object* object) const override;
  rt::Ref<rt::Object> ReadObject(Reader& reader, rt::Object* existing) const override;

  std::vector<Entry> GetEntries() const;
  void Add(const Entry& entry);
  void RemoveGroup(uint16_t groupId);
  void Remove(const rt::Type* type);
  // Null stands for all code modules.
  void RemoveMembersOf(const rt::Module* module);
  // Leaves the classes that are marked as its members, in group 0.
  void Reset();

 private:
  struct Row : Entry {
    // Tells when the class has gone without being removed; the row then counts as missing.
    rt::Ref<rt::Module> module;
    bool IsGone() const { return !module.IsNull() && !module; }
  };
  const Row* FindByType(const rt::Type* type) const;
  const Row* FindByTag(uint16_t tag) const;
  template <class F>
  void RemoveIf(F matches);

  const rt::Type& _type;
  std::vector<Row> _rows;  // in the order of their tags
};

}  // namespace Stowbin::Internal
