#pragma once
#include "engine/core/Type.h"

namespace rt {

// A type as a value, for parameters and properties through which scripts name a class. It may be absent.
//
//   Ref<EngineObject> Load(const std::string& address, TypeRef type);      Load("lamp.png", Sprite::StaticType());
class TypeRef {
 public:
  TypeRef() = default;
  TypeRef(const Type& type) : _type(&type) {}
  // Returns null when it is absent.
  const Type* Get() const { return _type; }
  bool operator==(const TypeRef&) const = default;

 private:
  const Type* _type = nullptr;
};

template <>
struct TypeResolver<TypeRef> {
  static const Type& Get() {
    static const Type type([] {
      auto init = detail::MakeInit<TypeRef>(Kind::Opaque, "Type");
      init.ops = detail::MakeComparableOps<TypeRef>();
      return init;
    }());
    return type;
  }
};

}  // namespace rt
