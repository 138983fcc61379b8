// Variables that refer to something: a record, an engine object, or a value of any type.
#include "engine/core/Box.h"
#include "engine/math/Color.h"
#include "engine/math/Quaternion.h"
#include "engine/math/Vector.h"
#include "engine/text/DateTime.h"
#include "saving/stowbin-hybrid/internal/FormatterRegistry.h"

namespace Stowbin::Internal {
namespace {

// A strong reference to a record. The bytes are the business of the formatter of the referenced
// class; this one moves the object between the variable and that formatter.
class RefFormatter final : public Formatter {
 public:
  explicit RefFormatter(const rt::Type& type) : _ops(type.GetContainer()), _class(_ops.element()) {}
  void Write(Writer& writer, const void* value) const override { _class.Get().WriteObject(writer, _ops.get(value)); }
  // The object that the variable holds now is offered for reuse, and whatever comes back is
  // stored, be it the same object, another or null. The temporary Ref lives to the end of the
  // statement, so the object has an owner until set has run.
  void Read(Reader& reader, void* value) const override {
    _ops.set(value, _class.Get().ReadObject(reader, _ops.get(value)).Get());
  }
  void ReadAsArray(Reader& reader, void* value) const override {
    _ops.set(value, _class.Get().ReadObjectAsArray(reader, _ops.get(value)).Get());
  }
  void Clear(void* value) const override { _ops.set(value, nullptr); }

 private:
  // Refers into the type's description, which therefore has to outlive the formatter.
  const rt::ContainerOps& _ops;
  LazyClassFormatter _class;
};

// One byte that says whether there is an object, which itself goes to the options' provider; without one, nothing.
class SceneObjectFormatter final : public Formatter {
 public:
  explicit SceneObjectFormatter(const rt::Type& type) : _ops(type.GetContainer()) { isEngineReference = true; }
  void Write(Writer& writer, const void* value) const override {
    ServiceProvider* keeper = writer.GetReferenceKeeper();
    if (!keeper) return;
    rt::Ref<rt::EngineObject> object = rt::Cast<rt::EngineObject>(_ops.get(value));
    // Called for null as well, so that the keeper gets one entry for each variable written.
    // Reading asks it once for each variable, in the same order.
    keeper->PutNextReference(object);
    writer.Put(bool(object));
  }
  void Read(Reader& reader, void* value) const override {
    // Without a keeper no byte is taken and the variable stays as it was. Data written with a
    // keeper has to be read with one, or the byte would be taken for the start of the next value.
    if (ServiceProvider* keeper = reader.GetReferenceKeeper())
      _ops.set(value, keeper->TakeNextReference(reader.Take<uint8_t>() != 0, _ops.element()).Get());
  }
  void Clear(void* value) const override { _ops.set(value, nullptr); }

 private:
  const rt::ContainerOps& _ops;
};

// What a box may hold, as a union. A type's position is its tag in saves: new ones go to the end.
constexpr rt::TypeFn kBoxedTypes[] = {rt::TypeOf<bool>,         rt::TypeOf<int8_t>,         rt::TypeOf<uint8_t>,
                                      rt::TypeOf<int16_t>,      rt::TypeOf<uint16_t>,       rt::TypeOf<int32_t>,
                                      rt::TypeOf<uint32_t>,     rt::TypeOf<int64_t>,        rt::TypeOf<uint64_t>,
                                      rt::TypeOf<float>,        rt::TypeOf<double>,         rt::TypeOf<std::string>,
                                      rt::TypeOf<rt::DateTime>, rt::TypeOf<rt::Vector2>,    rt::TypeOf<rt::Vector3>,
                                      rt::TypeOf<rt::Vector4>,  rt::TypeOf<rt::Quaternion>, rt::TypeOf<rt::Color>};

class BoxFormatter final : public Formatter {
 public:
  void Write(Writer& writer, const void* value) const override {
    const auto& box = *static_cast<const rt::Box*>(value);
    if (box.IsEmpty()) return writer.Put(kAbsent);
    for (uint16_t tag = 0; tag < std::size(kBoxedTypes); ++tag) {
      // Descriptions are compared by address, so the exact type counts. An int32_t stands at
      // position 5 and gets the tag 5.
      if (&kBoxedTypes[tag]() != box.GetType()) continue;
      writer.PutUnionTag(tag);
      return FormatterRegistry::Get(*box.GetType()).Write(writer, box.GetData());
    }
    // Reached when no row matched, before a byte of this box was put.
    Fail(fmt::format("a boxed {} has no binary form", box.GetType()->GetFullName()));
  }
  void Read(Reader& reader, void* value) const override {
    std::optional<uint16_t> tag = reader.TakeUnionTag();
    if (!tag) return Clear(value);
    // With 18 types the tags 0 to 17 are valid; 18 fails here, before it could index past the
    // table.
    if (*tag >= std::size(kBoxedTypes)) reader.Fail(fmt::format("invalid tag {} of a boxed value", *tag));
    // The value is read into a box of its own and moved over at the end, so a failure halfway
    // leaves the old content in place.
    rt::Box box = rt::Box::Of(kBoxedTypes[*tag]());
    FormatterRegistry::Get(*box.GetType()).Read(reader, box.GetData());
    *static_cast<rt::Box*>(value) = std::move(box);
  }
  void Clear(void* value) const override { *static_cast<rt::Box*>(value) = nullptr; }
};

}  // namespace

std::unique_ptr<Formatter> MakeReferenceFormatter(const rt::Type& type) {
  if (type.GetKind() != rt::Kind::Ref && type.GetKind() != rt::Kind::WeakRef) return nullptr;
  // Asked before the kinds are told apart, since strong and weak references to engine objects
  // share one formatter. A weak reference to something else gets null, as do other kinds.
  if (type.GetContainer().element().IsSubclassOf(rt::EngineObject::StaticType()))
    return std::make_unique<SceneObjectFormatter>(type);
  return type.GetKind() == rt::Kind::Ref ? std::make_unique<RefFormatter>(type) : nullptr;
}

std::unique_ptr<Formatter> MakeBoxFormatter(const rt::Type& type) {
  return type.GetKind() == rt::Kind::Box ? std::make_unique<BoxFormatter>() : nullptr;
}

}  // namespace Stowbin::Internal
