// Records, as structs and as objects.
#include "saving/stowbin-hybrid/internal/RecordLayout.h"
#include "saving/stowbin-hybrid/internal/Temporary.h"

namespace Stowbin::Internal {
namespace {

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
