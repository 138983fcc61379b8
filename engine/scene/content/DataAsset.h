#pragma once
#include "engine/core/EngineObject.h"
#include "engine/scene/content/AssetResolver.h"

namespace rt {

class ContentText;

// An asset that is nothing but authored fields. Made by type or from its text; OnEnabled has run when the call returns.
//
//   auto settings = DataAsset::Create<HallSettings>();
class DataAsset : public EngineObject {
  RT_OBJECT(DataAsset)
  template <class T>
  static Ref<T> Create() {
    return Cast<T>(Create(T::StaticType()));
  }
  static Ref<DataAsset> Create(const Type& type);
  // Makes the data asset that the text describes. Logs an error and returns none when the text holds no data asset.
  static Ref<DataAsset> Load(const ContentText& content, const Ref<AssetResolver>& assets);
  // A new one with the same authored fields.
  Ref<DataAsset> Copy() const;
  void DestroyImmediate() override;

 protected:
  virtual void OnEnabled() {}
  virtual void OnDisabled() {}
  virtual void OnDestroyed() {}

 private:
  void Call(void (DataAsset::*callback)());
  bool _isEnabled = false;
  bool _ending = false;
};

}  // namespace rt
