// Records, as structs and as objects.
#include <algorithm>
#include <list>

#include "saving/stowbin-hybrid/internal/Formatter.h"
#include "saving/stowbin-hybrid/internal/FormatterRegistry.h"
#include "saving/stowbin-hybrid/internal/Temporary.h"

namespace Stowbin::Internal {
namespace {

// The members of a class or struct by their orders, and the envelope around them. `self` points to the type itself.
class RecordLayout {
 public:
  // StowbinSerializationException where the orders are no valid table.
  explicit RecordLayout(const rt::Type& type) : _type(type), _hasLengths(!HasOwnMark(type, ObjectForm)) {
    FindMembers();
    size_t slotCount = _members.empty() ? 0 : _members.back().order + 1;
    if (!_hasLengths && slotCount != _members.size())
      Fail(fmt::format("the orders of {} have gaps", type.GetFullName()));
    _header.resize(_hasLengths ? 1 + slotCount : 1);
    _header[0] = uint8_t(slotCount);
    PlanWriting();
  }

  void Write(Writer& writer, const void* self) const {
    Pass::Nesting nesting(writer);
    size_t lengths = writer.GetPosition() + 1;
    std::memcpy(writer.Append(_header.size()), _header.data(), _header.size());
    for (const Step& step : _steps) {
      const Member& member = *step.first;
      const void* value = PlaceOf(member, self);
      if (step.imageSize > 0) {
        std::memcpy(writer.Append(step.imageSize), value, step.imageSize);
        continue;
      }
      size_t start = writer.GetPosition();
      member.formatter->Write(writer, value);
      // A length of several bytes pushes the later ones along.
      if (_hasLengths) lengths += writer.FillInLength(lengths + member.order, writer.GetPosition() - start);
    }
  }
  // Both read what follows the header byte, which is `slotCount`. In a new record the members that the data lacks
  // become zero; an existing one keeps them, and after a failure all that are not collections.
  void ReadIntoNew(Reader& reader, int slotCount, void* self) const { ReadMembers(reader, slotCount, self, true); }
  void ReadIntoExisting(Reader& reader, int slotCount, void* self) const {
    std::list<Temporary> before;
    for (const Member& member : _members) {
      if (!member.formatter->isCollection) before.emplace_back(*member.type, PlaceOf(member, self));
    }
    try {
      ReadMembers(reader, slotCount, self, false);
    } catch (...) {
      auto value = before.begin();
      for (const Member& member : _members) {
        if (!member.formatter->isCollection) value++->MoveTo(PlaceOf(member, self));
      }
      throw;
    }
  }
  void Clear(void* self) const {
    for (const Member& member : _members) member.formatter->Clear(PlaceOf(member, self));
  }

  // The collection that a class marked SharedCollection stands for.
  const Formatter& GetOnlyCollection() const {
    if (_members.size() != 1 || !_members[0].formatter->isCollection)
      Fail(fmt::format("{} does not hold just one collection", _type.GetFullName()));
    return *_members[0].formatter;
  }
  void* GetFirstMember(void* self) const { return PlaceOf(_members.front(), self); }

 private:
  struct Member {
    int order;
    const rt::Type* type;
    const Formatter* formatter;
    const rt::Type* base;  // that declares it; null for the type itself
    size_t offset;
    bool isArray;
  };
  // One step of writing: a member, or a row of members whose memory is copied as one piece.
  struct Step {
    const Member* first;
    size_t imageSize;  // 0 where the member's formatter writes it
  };

  void FindMembers() {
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
  void PlanWriting() {
    for (const Member& member : _members) {
      const Formatter& formatter = *member.formatter;
      size_t imageSize = formatter.isImage && formatter.fixedSize <= INT8_MAX ? formatter.fixedSize : 0;
      if (_hasLengths) _header[1 + member.order] = uint8_t(imageSize);
      Step* last = _steps.empty() ? nullptr : &_steps.back();
      bool continuesRow = imageSize > 0 && last && last->imageSize > 0 && last->first->base == member.base &&
                          last->first->offset + last->imageSize == member.offset;
      if (continuesRow) {
        last->imageSize += imageSize;
      } else {
        _steps.push_back({&member, imageSize});
      }
    }
  }
  void* PlaceOf(const Member& member, const void* self) const {
    void* owner = const_cast<void*>(self);
    return static_cast<char*>(member.base ? _type.Adjust(owner, *member.base) : owner) + member.offset;
  }
  // A length decides whether a member is read, but not how much of it: each form knows its own end.
  void ReadMembers(Reader& reader, int slotCount, void* self, bool clearMissing) const {
    Pass::Nesting nesting(reader);
    uint32_t lengths[kAbsent];
    ReadLengths(reader, std::span(lengths, slotCount));
    int slot = 0;
    for (const Member& member : _members) {
      for (; slot < std::min(member.order, slotCount); ++slot) reader.Take(lengths[slot]);
      void* value = PlaceOf(member, self);
      const Formatter& formatter = *member.formatter;
      bool isStored = slot < slotCount && lengths[slot++] > 0;
      // Whatever is not simply overwritten would otherwise be filled into what the constructor made.
      if (clearMissing && (!isStored || formatter.fixedSize == 0)) formatter.Clear(value);
      if (isStored) member.isArray ? formatter.ReadAsArray(reader, value) : formatter.Read(reader, value);
    }
    for (; slot < slotCount; ++slot) reader.Take(lengths[slot]);
  }
  void ReadLengths(Reader& reader, std::span<uint32_t> lengths) const {
    if (_hasLengths) {
      for (uint32_t& length : lengths) length = reader.TakeLength();
      return;
    }
    if (lengths.size() > _members.size()) {
      reader.Fail(fmt::format("invalid member count: {} has {} members, the data {}", _type.GetFullName(),
                              _members.size(), lengths.size()));
    }
    std::ranges::fill(lengths, 1);
  }

  const rt::Type& _type;
  bool _hasLengths;
  std::vector<Member> _members;
  std::vector<Step> _steps;
  // The count of slots and one byte for the length of each, filled in where it is always the same.
  std::vector<uint8_t> _header;
};

bool IsRecord(const rt::Type& type) { return HasOwnMark(type, VersionTolerant) || HasOwnMark(type, ObjectForm); }

void* SelfOf(rt::Object* object, const rt::Type& type) {
  void* self = rt::Type::Cast(object, type);
  if (!self)
    throw rt::InvalidCastException(fmt::format("a {} is no {}", object->GetType().GetFullName(), type.GetFullName()));
  return self;
}

// A struct is never absent, and is always replaced as a whole.
class ValueRecordFormatter final : public Formatter {
 public:
  explicit ValueRecordFormatter(const rt::Type& type) : _type(type), _layout(type) {}
  void Write(Writer& writer, const void* value) const override { _layout.Write(writer, value); }
  void Read(Reader& reader, void* value) const override {
    auto header = reader.Take<uint8_t>();
    Temporary record(_type);
    _layout.ReadIntoNew(reader, header == kAbsent ? 0 : header, record.Get());
    record.MoveTo(value);
  }
  void Clear(void* value) const override { _layout.Clear(value); }

 private:
  const rt::Type& _type;
  RecordLayout _layout;
};

class RecordFormatter final : public ClassFormatter {
 public:
  explicit RecordFormatter(const rt::Type& type) : _type(type), _layout(type) {}
  void WriteObject(Writer& writer, rt::Object* object) const override {
    object ? _layout.Write(writer, SelfOf(object, _type)) : writer.Put(kAbsent);
  }
  rt::Ref<rt::Object> ReadObject(Reader& reader, rt::Object* existing) const override {
    auto header = reader.Take<uint8_t>();
    if (header == kAbsent) return nullptr;
    if (existing) {
      _layout.ReadIntoExisting(reader, header, SelfOf(existing, _type));
      return existing;
    }
    rt::Ref<rt::Object> record = _type.Make();
    _layout.ReadIntoNew(reader, header, SelfOf(record.Get(), _type));
    return record;
  }

 private:
  const rt::Type& _type;
  RecordLayout _layout;
};

class SharedCollectionFormatter final : public ClassFormatter {
 public:
  explicit SharedCollectionFormatter(const rt::Type& type)
      : _type(type), _layout(type), _collection(_layout.GetOnlyCollection()) {}
  void WriteObject(Writer& writer, rt::Object* object) const override {
    object ? _collection.Write(writer, CollectionOf(object)) : writer.Put(kAbsentCount);
  }
  rt::Ref<rt::Object> ReadObject(Reader& reader, rt::Object* existing) const override {
    return ReadWith(&Formatter::Read, reader, existing);
  }
  rt::Ref<rt::Object> ReadObjectAsArray(Reader& reader, rt::Object* existing) const override {
    return ReadWith(&Formatter::ReadAsArray, reader, existing);
  }

 private:
  rt::Ref<rt::Object> ReadWith(void (Formatter::*read)(Reader&, void*) const, Reader& reader,
                               rt::Object* existing) const {
    if (reader.TakeAbsentCount()) return nullptr;
    rt::Ref<rt::Object> holder = existing ? rt::Ref(existing) : _type.Make();
    (_collection.*read)(reader, CollectionOf(holder.Get()));
    return holder;
  }
  void* CollectionOf(rt::Object* holder) const { return _layout.GetFirstMember(SelfOf(holder, _type)); }

  const rt::Type& _type;
  RecordLayout _layout;
  const Formatter& _collection;
};

}  // namespace

std::unique_ptr<Formatter> MakeValueRecordFormatter(const rt::Type& type) {
  if (type.GetKind() != rt::Kind::Record || !IsRecord(type)) return nullptr;
  if (!type.GetOps().construct || !type.GetOps().copy) FailWithoutForm(type);
  return std::make_unique<ValueRecordFormatter>(type);
}

std::unique_ptr<ClassFormatter> MakeRecordFormatter(const rt::Type& type) {
  if (type.GetKind() != rt::Kind::Object) return nullptr;
  if (HasOwnMark(type, SharedCollection)) return std::make_unique<SharedCollectionFormatter>(type);
  return IsRecord(type) ? std::make_unique<RecordFormatter>(type) : nullptr;
}

}  // namespace Stowbin::Internal
