#pragma once
#include "saving/stowbin-hybrid/scene-objects/SerializeContext.h"
#include "world/simworld/internal/TextOnly.h"

// For data assets that are a list of records. Authors write the list as content text. It can also lie in the asset's own
// context in binary form, and is empty then until the asset has been loaded.
namespace Kestrum::Nimbo::SimWorld::PackedList {

using Context = rt::Ref<Stowbin::SceneObjectFormatting::SelfSerializeContext>;

template <class Asset, class T>
void Pack(Asset& asset, Context& context, std::vector<T>& list, const std::string& name) {
  if (HasTextOnlyMembers(list)) return;
  if (!context) context = rt::New<Stowbin::SceneObjectFormatting::SelfSerializeContext>();
  context->BeforeSerialize(asset, [&](auto& fields, Asset&, Stowbin::SerializerOptions& options) {
    fields.SerializeField(list, name, options);
  });
  list.clear();
}

template <class Asset, class T>
void Unpack(Asset& asset, const Context& context, std::vector<T>& list, const std::string& name) {
  if (!list.empty() || !context) return;
  context->AfterDeserialize(asset, [&](auto& fields, Asset&, Stowbin::SerializerOptions& options) {
    fields.DeserializeField(list, name, options);
  });
}

}  // namespace Kestrum::Nimbo::SimWorld::PackedList
