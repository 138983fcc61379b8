/*
 * Lays out the marked fields of a class or struct in the data: a byte with the count of slots, a
 * length for each slot unless the type has the ObjectForm mark, then the values by their orders.
 * The constructor does all the planning, finding and sorting the members before it prepares the
 * header and the steps of writing. Write follows those steps, while reading goes member by member,
 * because the data may have more or fewer slots than the type. Callers take the count byte
 * themselves before they call a read method.
 */
#include "saving/stowbin-hybrid/internal/RecordLayout.h"

#include <algorithm>
#include <list>

#include "saving/stowbin-hybrid/internal/FormatterRegistry.h"
#include "saving/stowbin-hybrid/internal/Temporary.h"

namespace Stowbin::Internal {

RecordLayout::RecordLayout(const rt::Type& type) : _type(type), _hasLengths(!HasOwnMark(type, ObjectForm)) {
  FindMembers();
  // The members are sorted by now, so the last has the highest order: orders 0, 1 and 4 make 5
  // slots, of which 2 and 3 stay empty with length 0.
  size_t slotCount = _members.empty() ? 0 : _members.back().order + 1;
  // Without lengths an empty slot could not be told from a stored one. As no two orders are equal,
  // matching counts mean that there are no gaps.
  if (!_hasLengths && slotCount != _members.size()) Fail(fmt::format("the orders of {} have gaps", type.GetFullName()));
  _header.resize(_hasLengths ? 1 + slotCount : 1);
  _header[0] = uint8_t(slotCount);
  PlanWriting();
}

// Inherited members share one table with the type's own, so an order must be unique across all
// ancestors. Fields without an order are left out of the data.
void RecordLayout::FindMembers() {
  for (const rt::Type::Ancestor& ancestor : _type.GetAncestors()) {
    for (const rt::Member& line : ancestor.type->GetOwnMembers()) {
      const char* order = line.Find(Order);
      if (!order) continue;
      if (line.kind != rt::MemberKind::Field || line.readOnly)
        Fail(fmt::format("{}.{} has an order but is no field that can be written", _type.GetFullName(), line.name));
      _members.push_back({NumberOfMark(_type, order, kMaxSlots - 1), &line.GetType(),
                          &FormatterRegistry::Get(line.GetType()), ancestor.type == &_type ? nullptr : ancestor.type,
                          line.offset, line.Find(Array) != nullptr});
    }
  }
  std::ranges::sort(_members, {}, &Member::order);
  if (auto twin = std::ranges::adjacent_find(_members, {}, &Member::order); twin != _members.end())
    Fail(fmt::format("{} has two members of order {}", _type.GetFullName(), twin->order));
}

void RecordLayout::PlanWriting() {
  for (const Member& member : _members) {
    const Formatter& formatter = *member.formatter;
    // An image of up to 127 bytes has a length that is known now and goes into the header as one
    // byte. Larger ones are left to their formatter, and their length is filled in after writing.
    size_t imageSize = formatter.isImage && formatter.fixedSize <= INT8_MAX ? formatter.fixedSize : 0;
    if (_hasLengths) _header[1 + member.order] = uint8_t(imageSize);
    Step* last = _steps.empty() ? nullptr : &_steps.back();
    // Neighbours in order that also touch in memory are copied together: int32 fields at offsets 8
    // and 12 become one step of 8 bytes, each keeping its own length in the header. The base must
    // be the same, as offsets count from the class that declares the field.
    bool continuesRow = imageSize > 0 && last && last->imageSize > 0 && last->first->base == member.base &&
                        last->first->offset + last->imageSize == member.offset;
    if (continuesRow) {
      last->imageSize += imageSize;
    } else {
      // The step points into _members, which must not grow or move from here on.
      _steps.push_back({&member, imageSize});
    }
  }
}

// A base may lie elsewhere within the object, so the pointer is adjusted before the offset is
// added.
void* RecordLayout::PlaceOf(const Member& member, const void* self) const {
  void* owner = const_cast<void*>(self);
  return static_cast<char*>(member.base ? _type.Adjust(owner, *member.base) : owner) + member.offset;
}

void RecordLayout::Write(Writer& writer, const void* self) const {
  Pass::Nesting nesting(writer);
  // Where the length of slot 0 lies, just behind the count. If a length grows from one byte to
  // three, this moves on by 2, so that adding an order still finds the right byte.
  size_t lengths = writer.GetPosition() + 1;
  std::memcpy(writer.Append(_header.size()), _header.data(), _header.size());
  for (const Step& step : _steps) {
    const Member& member = *step.first;
    const void* value = PlaceOf(member, self);
    if (step.imageSize > 0) {
      std::memcpy(writer.Append(step.imageSize), value, step.imageSize);
      continue;
    }
    // Taken anew for each member, since filling in the length before may have moved the end of the
    // data.
    size_t start = writer.GetPosition();
    member.formatter->Write(writer, value);
    // A length of several bytes pushes the later ones along.
    if (_hasLengths) lengths += writer.FillInLength(lengths + member.order, writer.GetPosition() - start);
  }
}

void RecordLayout::ReadLengths(Reader& reader, std::span<uint32_t> lengths) const {
  if (_hasLengths) {
    for (uint32_t& length : lengths) length = reader.TakeLength();
    return;
  }
  // Fewer members than the type has are accepted, and the rest count as missing. More cannot be
  // skipped without lengths.
  if (lengths.size() > _members.size()) {
    reader.Fail(fmt::format("invalid member count: {} has {} members, the data {}", _type.GetFullName(),
                            _members.size(), lengths.size()));
  }
  // The 1 only says that the member is stored. It is never used to skip bytes, because these
  // orders have no gaps and the data no surplus slots.
  std::ranges::fill(lengths, 1);
}

// A length decides whether a member is read, but not how much of it: each form knows its own end.
void RecordLayout::ReadMembers(Reader& reader, int slotCount, void* self, bool clearMissing) const {
  Pass::Nesting nesting(reader);
  // `slotCount` must not exceed kAbsent, the size of this array.
  uint32_t lengths[kAbsent];
  ReadLengths(reader, std::span(lengths, slotCount));
  int slot = 0;
  for (const Member& member : _members) {
    // Skips slots that the type has no member for. With members 0 and 3 and data of 5 slots, slots
    // 1 and 2 are skipped here and slot 4 after the loop; with 2 slots, member 3 counts as
    // missing.
    for (; slot < std::min(member.order, slotCount); ++slot) reader.Take(lengths[slot]);
    void* value = PlaceOf(member, self);
    const Formatter& formatter = *member.formatter;
    // The slot is used up even when its length is 0, so that the next member starts at the right
    // one.
    bool isStored = slot < slotCount && lengths[slot++] > 0;
    // Whatever is not simply overwritten would otherwise be filled into what the constructor made.
    if (clearMissing && (!isStored || formatter.fixedSize == 0)) formatter.Clear(value);
    if (isStored) member.isArray ? formatter.ReadAsArray(reader, value) : formatter.Read(reader, value);
  }
  for (; slot < slotCount; ++slot) reader.Take(lengths[slot]);
}

void RecordLayout::ReadIntoNew(Reader& reader, int slotCount, void* self) const {
  ReadMembers(reader, slotCount, self, true);
}

// ReadMembers fills the members in place, so the values to be restored are set aside first.
void RecordLayout::ReadIntoExisting(Reader& reader, int slotCount, void* self) const {
  std::list<Temporary> before;
  for (const Member& member : _members) {
    if (!member.formatter->isCollection) before.emplace_back(*member.type, PlaceOf(member, self));
  }
  try {
    ReadMembers(reader, slotCount, self, false);
  } catch (...) {
    // Both loops leave out the collections by the same test, so the saved values and the members
    // stay in step.
    auto value = before.begin();
    for (const Member& member : _members) {
      if (!member.formatter->isCollection) value++->MoveTo(PlaceOf(member, self));
    }
    throw;
  }
}

void RecordLayout::Clear(void* self) const {
  for (const Member& member : _members) member.formatter->Clear(PlaceOf(member, self));
}

// The reference is to the formatter that the registry owns, not to a part of this layout.
const Formatter& RecordLayout::GetOnlyCollection() const {
  if (_members.size() != 1 || !_members[0].formatter->isCollection)
    Fail(fmt::format("{} does not hold just one collection", _type.GetFullName()));
  return *_members[0].formatter;
}

}  // namespace Stowbin::Internal
