/*
 * Translates between the exact class of an object and a numeric tag, using one vector of rows
 * sorted by tag. Writing looks up the row by class, puts its tag and hands the object to the
 * record formatter of that class; reading goes the other way. Rows come from marks on classes, in
 * group 0, or from Add, and can be withdrawn by group, class or module. Lookups pass over rows
 * whose module has gone, and the next Add erases them.
 */
#include "saving/stowbin-hybrid/internal/UnionFormatter.h"

#include <algorithm>

#include "saving/stowbin-hybrid/internal/FormatterRegistry.h"

namespace Stowbin::Internal {

void UnionFormatter::WriteObject(Writer& writer, rt::Object* object) const {
  if (!object) return writer.Put(kAbsent);
  // Taken before the lookup and held until the record is written, as the row points into a vector
  // that a change of the table may move.
  FormatterRegistry::Use use;
  const rt::Type& type = object->GetType();
  const Row* row = FindByType(&type);
  // Add does not compare the class with the union's base, so that is checked here, before the tag
  // is put.
  if (!row || !type.IsSubclassOf(_type))
    Fail(fmt::format("{} is not a member of the union {}", type.GetFullName(), _type.GetFullName()));
  writer.PutUnionTag(row->Tag);
  FormatterRegistry::GetForRecord(type).WriteObject(writer, object);
}

rt::Ref<rt::Object> UnionFormatter::ReadObject(Reader& reader, rt::Object* existing) const {
  std::optional<uint16_t> tag = reader.TakeUnionTag();
  if (!tag) return nullptr;
  FormatterRegistry::Use use;
  const Row* row = FindByTag(*tag);
  // An unknown tag has its own exception type with the position in the data, which tells it from a
  // row whose class does not fit the base.
  if (!row)
    throw UnknownMemberException(
        reader.Locate(fmt::format("invalid tag {} of the union {}", *tag, _type.GetFullName())));
  const rt::Type& type = *row->TargetType;
  if (!type.IsSubclassOf(_type))
    throw rt::InvalidCastException(fmt::format("a {} is no {}", type.GetFullName(), _type.GetFullName()));
  return FormatterRegistry::GetForRecord(type).ReadObject(reader, existing);
}

const UnionFormatter::Row* UnionFormatter::FindByType(const rt::Type* type) const {
  // A linear search, because the rows are ordered by tag and not by class.
  auto row = std::ranges::find(_rows, type, &Entry::TargetType);
  return row == _rows.end() || row->IsGone() ? nullptr : &*row;
}

const UnionFormatter::Row* UnionFormatter::FindByTag(uint16_t tag) const {
  // Finds the first row whose tag is not smaller, so the tag must still be compared: with tags 3,
  // 7 and 9, a search for 5 lands on 7 and gives null.
  auto row = std::ranges::lower_bound(_rows, tag, {}, &Entry::Tag);
  return row == _rows.end() || row->Tag != tag || row->IsGone() ? nullptr : &*row;
}

std::vector<UnionFormatter::Entry> UnionFormatter::GetEntries() const {
  std::vector<Entry> entries;
  for (const Row& row : _rows) {
    if (!row.IsGone()) entries.push_back(row);
  }
  return entries;
}

// The rows move to new memory, so that no address of a removed class stays behind for an unloading module to find.
template <class F>
void UnionFormatter::RemoveIf(F matches) {
  if (std::erase_if(_rows, matches) > 0) _rows.shrink_to_fit();
}

void UnionFormatter::Add(const Entry& entry) {
  // The lookups below do not see rows that are gone. If one stayed, its tag would seem free and
  // the table would end up with two rows for it.
  RemoveIf([](const Row& row) { return row.IsGone(); });
  const rt::Type& type = *entry.TargetType;
  if (FindByType(&type))
    throw rt::InvalidOperationException(fmt::format("duplicated union type: {}", type.GetFullName()));
  if (const Row* other = FindByTag(entry.Tag)) {
    throw rt::InvalidOperationException(fmt::format("duplicated union tag: {}, existing type: {}, target type: {}",
                                                    entry.Tag, other->TargetType->GetFullName(), type.GetFullName()));
  }
  // Inserting at the lower bound keeps the order that FindByTag relies on. The module is noted for
  // unloadable classes; for others it stays null, so they never count as gone.
  _rows.insert(std::ranges::lower_bound(_rows, entry.Tag, {}, &Entry::Tag),
               {entry, type.IsUnloadable() ? &type.GetModule() : nullptr});
}

void UnionFormatter::RemoveGroup(uint16_t groupId) {
  RemoveIf([&](const Row& row) { return row.GroupID == groupId; });
}

void UnionFormatter::Remove(const rt::Type* type) {
  // A class without a row is no error; nothing is removed then.
  if (const Row* row = FindByType(type); row && row->GroupID == 0) {
    throw rt::InvalidOperationException(
        fmt::format("type {} is in group 0, it's protected and can't be removed", type->GetFullName()));
  }
  RemoveIf([&](const Row& row) { return row.TargetType == type; });
}

void UnionFormatter::RemoveMembersOf(const rt::Module* module) {
  // Rows without a module belong to classes that cannot be unloaded, and they stay even when null
  // asks for all modules.
  RemoveIf([&](const Row& row) { return !row.module.IsNull() && (!module || row.module.Get() == module); });
}

void UnionFormatter::Reset() {
  _rows.clear();
  // Looks through the module that declares the union's base, so marked classes in other modules
  // have to come in through Add. Two classes marked with the same tag make Add throw, and with it
  // the constructor.
  for (const rt::Type* type : _type.GetModule().GetTypes()) {
    for (const rt::Member& line : type->GetOwnMembers()) {
      const char* tag = line.Find(UnionTag);
      if (tag && &line.GetType() == &_type) Add({uint16_t(NumberOfMark(*type, tag, UINT16_MAX)), type, 0});
    }
  }
}

}  // namespace Stowbin::Internal
