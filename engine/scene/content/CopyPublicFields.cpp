/*
 * Goes through the source's class and its bases and assigns field by field, without calling any
 * save callbacks.
 */
#include "engine/scene/content/CopyPublicFields.h"

#include "engine/core/Exception.h"
#include "engine/core/Type.h"

namespace rt {

void CopyPublicFields(Object& from, Object& to) {
  if (!to.GetType().IsSubclassOf(from.GetType())) throw ArgumentException("the classes differ", "to");
  for (const Type::Ancestor& ancestor : from.GetType().GetAncestors()) {
    for (const Member& field : ancestor.type->GetOwnMembers()) {
      if (field.kind != MemberKind::Field || field.hidden || field.readOnly) continue;
      // A field whose type has no assignment is passed over silently. Both addresses are taken
      // from the declaring class's part of each object.
      if (auto assign = field.GetType().GetOps().assign)
        assign(field.AddressIn(Type::Cast(&to, *ancestor.type)), field.AddressIn(Type::Cast(&from, *ancestor.type)));
    }
  }
}

}  // namespace rt
