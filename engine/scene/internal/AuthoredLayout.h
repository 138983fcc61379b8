#pragma once
#include <string_view>
#include <vector>

#include "engine/core/Type.h"
#include "engine/scene/content/Authored.h"

namespace rt {

// How a value lies in authored content.
enum class Storage : uint8_t {
  None,
  Plain,  // copied as it is: no reference and no run-time state inside
  Record,
  List,
  Optional,
  Map,
  Reference,  // to an engine object
  Owned,      // an object that belongs to the field
};

struct AuthoredField {
  const Member* member;
  const Type* type;
  Storage storage;
  bool byReference;
  uint8_t filler[6] = {};  // What lay here before could pass for a pointer into a game's code.
};
static_assert(sizeof(AuthoredField) == 24);

// The authored fields of a class or record, those of its bases first. Worked out once for each type.
class AuthoredLayout : public TypeNote {
 public:
  struct Part {
    const Type* owner;  // the class that declares them
    std::vector<AuthoredField> fields;
  };
  struct Found {
    const Type* owner = nullptr;
    const AuthoredField* field = nullptr;
  };

  static const AuthoredLayout& Of(const Type& type);
  static Storage StorageOf(const Type& type, bool byReference, bool isMarked = false);

  const std::vector<Part>& GetParts() const { return _parts; }
  // By name or former name.
  Found Find(std::string_view name) const;
  bool IsEmpty() const { return _isComplete && _parts.empty(); }
  bool IsPlain() const { return _isPlain; }
  // There are objects inside that must be present after loading.
  bool HasOwned() const { return _hasOwned; }

  // Calls `use(ops, place, isOwned)` for every Ref in the object's described fields, authored or not, also for those in
  // lists and records. What it owns belongs to that field alone. Nothing may be added to or taken out of the fields
  // meanwhile.
  template <class Use>
  static void ForEachReference(Object& object, Use use) {
    const Type& type = object.GetType();
    if (Of(type)._references.empty()) return;
    VisitFields(type, Type::Cast(&object, type), use);
  }

 private:
  void Add(const Type& type);
  static bool MayRefer(const Type& type);
  template <class Use>
  static void VisitFields(const Type& type, void* self, Use& use) {
    for (auto [owner, member] : Of(type)._references) {
      Visit(member->GetType(), member->AddressIn(type.Adjust(self, *owner)), member->Find(ByReference), use);
    }
  }
  template <class Use>
  static void Visit(const Type& type, void* value, bool byReference, Use& use) {
    const ContainerOps& ops = type.GetContainer();
    if (type.GetKind() == Kind::Record) return VisitFields(type, value, use);
    if (type.GetKind() == Kind::Ref) return use(ops, value, byReference || ops.element().Find(Serializable));
    for (size_t i = 0, size = ops.size(value); i < size; ++i) Visit(ops.element(), ops.at(value, i), byReference, use);
  }
  std::vector<Part> _parts;
  std::vector<std::pair<const Type*, const Member*>> _references;  // fields with references somewhere inside
  bool _isComplete = false;  // false while a type that contains itself is being looked at
  bool _isPlain = false;
  bool _hasOwned = false;
};

}  // namespace rt
