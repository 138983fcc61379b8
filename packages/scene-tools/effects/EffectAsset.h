#pragma once
#include "engine/core/Enum.h"
#include "engine/scene/content/DataAsset.h"

namespace App::Main::Effects {

enum class AssetType : int32_t { Identity = 0, Timeline = 1, Aniamtor = 2, AnimationClip = 3 };
RT_ENUM(AssetType, Identity, Timeline, Aniamtor, AnimationClip)

// One effect of a group: what is loaded, when, and where it is mounted.
class EffectClip : public rt::Object {
  RT_OBJECT(EffectClip)
  // Returns the address of the variant that suits the device's performance at this moment.
  const std::string& GetAddress() const;
  const std::string& GetNormalAddress() const { return _address; }
  const std::string& GetPoorAddress() const { return _addressPoor; }
  const std::string& GetGoodAddress() const { return _addressGood; }
  bool GetEnablePerf() const { return _enablePerf; }

  const std::string& GetID() const { return _id; }
  bool GetEnabled() const { return _enabled; }
  // The node that it is mounted on; see EffectPlayer::FindTransform.
  const std::string& GetNodePath() const { return _nodePath; }
  void SetNodePath(std::string path) { _nodePath = std::move(path); }
  // The placement that is used when a play names none.
  const std::string& GetPositionKey() const { return _positionKey; }
  void SetPositionKey(std::string key) { _positionKey = std::move(key); }

  // When the player is created, the clip is spawned, or else its asset is only loaded.
  bool GetPlayOnStart() const { return _playOnStart; }
  bool GetUsePreload() const { return _usePreload; }
  float GetDelayTime() const { return _delayTime; }
  bool GetUseAsync() const { return _useAsync; }
  bool GetDisableAfterInstantiate() const { return _disableAfterInstantiate; }
  bool GetDisableAfterStop() const { return _disableAfterStop; }
  // The instance gets the clip's layer when that overrides, or else the mount node's when it is to be updated.
  int GetLayer() const { return _layer; }
  bool GetOverrideLayer() const { return _overrideLayer; }
  bool GetUpdateLayer() const { return _updateLayer; }

  // These are kept for authors; the player does not read them.
  AssetType GetAssetType() const { return _type; }
  const std::string& GetGUID() const { return _guid; }
  const std::string& GetPoorGUID() const { return _guidPoor; }
  const std::string& GetGoodGUID() const { return _guidGood; }
  const std::string& GetMaterialKey() const { return _materialKey; }
  void SetMaterialKey(std::string key) { _materialKey = std::move(key); }
  std::string m_SourceGuid;

 private:
  AssetType _type = AssetType::Identity;
  std::string _id, _nodePath, _address, _addressPoor, _addressGood, _guid, _guidPoor, _guidGood;
  std::string _positionKey, _materialKey;
  float _delayTime = 0;
  int _layer = 0;
  bool _enabled = true, _enablePerf = false, _playOnStart = false, _useAsync = false, _usePreload = false;
  bool _disableAfterInstantiate = false, _updateLayer = false, _overrideLayer = false, _disableAfterStop = false;
};

// Clips that are played together, by one name.
class EffectGroup : public rt::Object {
  RT_OBJECT(EffectGroup)
  const std::string& GetName() const { return _name; }
  const std::vector<rt::Ref<EffectClip>>& GetClips() const { return _clips; }
  std::string m_SourceGuid;

 private:
  std::string _name;
  std::vector<rt::Ref<EffectClip>> _clips;
};

// What an effect player can play.
//
//   App.Main.Effects.EffectAsset frog
//     Groups:
//       - _name: Splash
//         _clips: [{_id: drops _address: "effects/drops.template" _nodePath: __root__}]
class EffectAsset : public rt::DataAsset {
  RT_OBJECT(EffectAsset)
  std::vector<rt::Ref<EffectGroup>> Groups;
  std::string m_Version, m_PrefabGuid;
};

}  // namespace App::Main::Effects
