#include "saving/keelmoor/KmHelper.h"

#include <algorithm>

namespace Keelmoor {

void KmHelper::TrySave(rt::Ref<ISavable> savable, std::string_view propName, const rt::Box& value, const rt::Type& type,
                       std::span<const std::string_view> separatedProperties,
                       std::span<const std::string_view> separatedCollections) {
  if (!savable || value.IsEmpty() || propName == "KmId" || std::ranges::count(separatedCollections, propName)) return;
  bool isSeparated = std::ranges::count(separatedProperties, propName);
  if (!isSeparated && savable->GetKmParent()) return;
  rt::Ref<Serializer> serializer = GetSerializer(savable);
  if (!serializer) return;
  if (isSeparated)
    serializer->FreshSaveByPolicy(savable, propName, value, type, PathBuilder::Type::Property);
  else
    serializer->FreshSaveByPolicy(savable, savable->AsObject().GetType());
}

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
