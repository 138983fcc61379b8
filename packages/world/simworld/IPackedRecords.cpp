#include "world/simworld/IPackedRecords.h"

#include "engine/core/Box.h"
#include "engine/core/EngineObject.h"
#include "saving/stowbin-hybrid/Marks.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(IPackedRecords);

namespace {

bool AreEqual(const rt::Type& type, const void* a, const void* b) {
  if (type.GetOps().equals) return type.GetOps().equals(a, b);
  const auto size = type.GetContainer().size;
  return !size || size(a) == size(b);
}

bool HasSuchMember(const rt::Type& type, void* record, void* untouched) {
  for (const rt::Type::Ancestor& ancestor : type.GetAncestors()) {
    void *part = type.Adjust(record, *ancestor.type), *untouchedPart = type.Adjust(untouched, *ancestor.type);
    for (const rt::Member& member : ancestor.type->GetOwnMembers()) {
      if (member.kind != rt::MemberKind::Field) continue;
      const void* value = member.AddressIn(part);
      if (member.Find(Stowbin::Order)
              ? HasTextOnlyMembers(member.GetType(), value)
              : member.Find(rt::Serialized) && !AreEqual(member.GetType(), value, member.AddressIn(untouchedPart)))
        return true;
    }
  }
  return false;
}

}  // namespace

bool HasTextOnlyMembers(const rt::Type& type, const void* value) {
  const rt::ContainerOps& container = type.GetContainer();
  void* place = const_cast<void*>(value);
  switch (type.GetKind()) {
    case rt::Kind::Ref: {
      rt::Object* object = container.get(value);
      if (!object || rt::Is<rt::EngineObject>(object)) return false;
      const rt::Type& own = object->GetType();
      const rt::Ref<rt::Object> untouched = own.Make();
      return HasSuchMember(own, rt::Type::Cast(object, own), rt::Type::Cast(untouched.Get(), own));
    }
    case rt::Kind::Record: {
      rt::Box untouched = rt::Box::Of(type);
      return HasSuchMember(type, place, untouched.GetData());
    }
    case rt::Kind::Optional:
    case rt::Kind::List:
    case rt::Kind::Map: {
      const size_t count = container.size ? container.size(value) : 1;
      for (size_t i = 0; i < count; ++i) {
        const void* item = container.at(place, i);
        if (item && HasTextOnlyMembers(container.element(), item)) return true;
      }
      return false;
    }
    default:
      return false;
  }
}

}  // namespace Kestrum::Nimbo::SimWorld
