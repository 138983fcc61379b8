#include "saving/keelmoor/KmHelper.h"

namespace Keelmoor {

void KmHelper::SetChild(rt::Ref<ISavable> parent, rt::Ref<ISavable> child) {
  if (!child) return;
  if (child->GetKmId().find_first_not_of(" \t\n\v\f\r") == std::string::npos) throw rt::NullReferenceException("KmId");
  child->SetParent(std::move(parent));
}

rt::Ref<Serializer> KmHelper::GetSerializer(rt::Ref<ISavable> savable) {
  constexpr int kMaxDepth = 100;
  for (int depth = 0; savable; savable = savable->GetKmParent()) {
    if (++depth > kMaxDepth) throw rt::StackOverflowException("The save tree is too deep.");
    if (auto root = rt::Cast<ISerializeRoot>(savable)) return root->GetSerializer();
  }
  return nullptr;
}

}  // namespace Keelmoor
