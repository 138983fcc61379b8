#pragma once
#include <map>

#include "engine/render/ParticleSystem.h"
#include "engine/scene/Behaviour.h"
#include "scene-tools/effects/EffectAsset.h"
#include "services/zqv/log/Log.h"
#include "services/zqv/res/Res.h"

namespace App::Main::Effects {

// Plays the named groups of effects of a character or thing, from an object below it. It keeps no list of instances: a
// clip's instance is the child of its mount node that is named like the clip's file. A key that names no group does
// nothing.
//
//   player->Play("Splash");  ...  player->Stop("Splash");
class EffectPlayer : public rt::Behaviour {
  RT_OBJECT(EffectPlayer)
  using Clips = std::vector<rt::Ref<EffectClip>>;
  static constexpr const char* PREFAB_ROOT = "__root__";

  // What players load with that are not told otherwise. They take it when they are created.
  static const rt::Ref<ZQV::Res::IResourceManager>& GetDefault();
  static void SetDefault(rt::Ref<ZQV::Res::IResourceManager> resourceManager);

  const rt::Ref<EffectAsset>& GetAsset() const { return _asset; }
  bool GetUseCustomRes() const { return _useCustomRes; }
  const std::string& GetResName() const { return _resName; }
  const rt::Ref<ZQV::Res::IResourceManager>& GetRes() const { return _res; }

  // Spawns the group's clips, or takes their instances where they exist, and starts their particles. A clip that is
  // stopped before it has come is not spawned.
  void Play(const std::string& key, const std::string& positionKey = "");
  void Stop(const std::string& key, bool withChildren = true,
            rt::ParticleStopBehavior stopBehavior = rt::ParticleStopBehavior::StopEmitting);
  // These also keep clips from spawning that are still to come.
  void Hide(const std::string& key);
  void Destroy(const std::string& key, bool immediate = false);
  // Moves the group's instances to their placement of that key.
  void ChangeTransform(const std::string& key, const std::string& positionKey);

  // Returns the first group of that name, or none. An empty key is logged as an error.
  rt::Ref<EffectGroup> GetGroup(const std::string& key) const;
  rt::Ref<EffectClip> GetClip(const std::string& clipID) const;
  Clips GetClips(const std::string& key) const;
  // Returns the group's existing instances, or nothing when there is no such group.
  std::optional<std::vector<rt::Ref<rt::Transform>>> FindPlayings(const std::string& key) const;

  // Returns the node at that path below the player's parent, which PREFAB_ROOT names itself. The paths of a player
  // without a parent begin at the scene's roots.
  rt::Ref<rt::Transform> FindTransform(const std::string& scenePath) const;
  // Without a root, active objects of any scene come before inactive ones of the active scene.
  static rt::Ref<rt::SceneObject> FindObject(std::string_view path, const rt::Ref<rt::Transform>& root = nullptr);

 protected:
  void OnCreated() override;
  void OnDestroyed() override;

 private:
  // How far a load goes.
  enum class Goal { Preload, Spawn, Play };
  void ChooseRes();
  rt::Ref<EffectGroup> FindGroup(const std::string& key) const;
  Clips GetClipsOrComplain(const std::string& key) const;
  rt::Task<> RunClip(rt::Ref<EffectClip> clip, Goal goal, std::string positionKey);
  bool CanLoad(const std::string& address) const;
  rt::Ref<rt::SceneObject> LoadClip(const EffectClip& clip);
  rt::Task<rt::Ref<rt::SceneObject>> LoadClipAsync(rt::Ref<EffectClip> clip);
  rt::Ref<rt::SceneObject> CreateEffect(const rt::Ref<rt::SceneObject>& original, const EffectClip& clip,
                                        const std::string& positionKey);
  rt::Ref<rt::SceneObject> FindInstance(const EffectClip& clip) const;
  ZQV::ILogger& GetLogger() const;

  rt::Ref<EffectAsset> _asset;
  bool _useCustomRes = false;
  std::string _resName;
  rt::Ref<ZQV::Res::IResourceManager> _res;
  mutable rt::Ref<ZQV::ILogger> _logger;
  int64_t _runs = 0;  // counts what RunClip has begun
  // By clip, that count at its last stop, and at its last hide or destroy.
  std::map<const EffectClip*, int64_t> _stops, _destoryOrHides;
  rt::Ref<rt::CancelSource> _source;
  rt::CancelToken _token;
};

}  // namespace App::Main::Effects
