/*
 * Makes data assets by type, from text or as a copy. All three ways end alike: once the fields are
 * in place, _isEnabled is set and OnEnabled is called. DestroyImmediate goes the other way and
 * calls OnDisabled only for an asset that was enabled.
 */
#include "engine/scene/content/DataAsset.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/scene/content/Copy.h"
#include "engine/scene/content/SceneReader.h"
#include "engine/scene/internal/CircleCut.h"

namespace rt {

RT_CLASS(DataAsset, RT_BASES(EngineObject));

void DataAsset::Call(void (DataAsset::*callback)()) {
  Guarded([&] { (this->*callback)(); }, this);
}

Ref<DataAsset> DataAsset::Create(const Type& type) {
  if (!type.IsSubclassOf(StaticType())) {
    throw ArgumentException(std::string(type.GetFullName()) + " is no data asset", "type");
  }
  Ref<DataAsset> asset = Cast<DataAsset>(type.Make());
  asset->_isEnabled = true;
  asset->Call(&DataAsset::OnEnabled);
  return asset;
}

Ref<DataAsset> DataAsset::Load(const ContentText& content, const Ref<AssetResolver>& assets) {
  Ref<DataAsset> asset = Cast<DataAsset>(SceneReader(content, assets).ReadAsset());
  if (!asset) return LogError(content.GetFile() + ": there is no data asset"), nullptr;
  asset->_isEnabled = true;
  asset->Call(&DataAsset::OnEnabled);
  return asset;
}

Ref<DataAsset> DataAsset::Copy() const {
  Ref<DataAsset> copy = Cast<DataAsset>(GetType().Make());
  // The name is carried over separately from the authored fields.
  copy->SetName(GetName());
  CopyAuthoredFields(*this, *copy);
  copy->_isEnabled = true;
  copy->Call(&DataAsset::OnEnabled);
  return copy;
}

void DataAsset::DestroyImmediate() {
  // A callback below that destroys the asset again returns here, so OnDestroyed is called once.
  if (std::exchange(_ending, true)) return;
  // Keeps the asset alive to the end, even if a callback lets go of the last other reference.
  Ref<DataAsset> self(this);
  if (std::exchange(_isEnabled, false)) Call(&DataAsset::OnDisabled);
  Call(&DataAsset::OnDestroyed);
  EngineObject::DestroyImmediate();
  CircleCut().Add(*this);
}

}  // namespace rt
