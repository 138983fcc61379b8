#pragma once
#include "engine/render/ParticleSystem.h"
#include "scene-tools/effects/EffectIdentity.h"
#include "services/zqv/res/Res.h"

namespace App::Main {

// Loads visual effects for the running game, and shows, plays and ends those that stand in the scene. It keeps no list
// of them: each operation searches below `ancestor`, itself and inactive objects included, or the whole active scene
// when there is none. Below a destroyed one there is nothing. A load that fails logs why and gives none. Main thread
// only.
//
//   EffectManager::Load("effects/sparkle", wand);
//   EffectManager::PlayHolders("Chimney", house);
class EffectManager {
 public:
  using Ancestor = const rt::Ref<rt::SceneObject>&;
  using Identities = std::vector<rt::Ref<EffectIdentity>>;

  static void Init(rt::Ref<ZQV::Res::IResourceManager> res);
  // Forgets the resource manager, and keeps the logger.
  static void ClearUp();
  static void ClearEverything();
  static const rt::Ref<ZQV::Res::IResourceManager>& GetRes();

  // These spawn the effect under `ancestor`, and with `isSyncLayer` on that one's layer. A load whose ancestor is
  // destroyed fails.
  static rt::Ref<rt::Transform> Load(const std::string& address, const rt::Ref<rt::Transform>& ancestor,
                                     bool isSyncLayer = false, bool active = true) {
    return DoLoad(address, ancestor, isSyncLayer, active);
  }
  static rt::Task<rt::Ref<rt::Transform>> LoadAsync(std::string address, rt::Ref<rt::Transform> ancestor,
                                                    rt::CancelToken token, bool isSyncLayer = false,
                                                    bool active = true);
  static rt::Ref<rt::Transform> DoLoad(const std::string& address, const rt::Ref<rt::Transform>& ancestor,
                                       bool isSyncLayer, bool active);
  // Spawns the effect as active or inactive as its template is.
  static rt::Ref<rt::SceneObject> LoadIdentity(const std::string& address, const rt::Ref<rt::Transform>& ancestor,
                                               bool isSyncLayer);
  // These return the template itself.
  static rt::Ref<rt::SceneObject> PreloadIdentity(const std::string& address);
  static rt::Task<rt::Ref<rt::SceneObject>> PreloadIdentityAsync(std::string address, rt::CancelToken token);

  // These act on the identities with that address. A blank one is an error for the first two, and means all for the
  // rest.
  static void ShowIdentities(const std::string& address, Ancestor ancestor);
  static void HideIdentities(const std::string& address, Ancestor ancestor);
  static void PlayIdentities(const std::string& address, Ancestor ancestor);
  static void StopIdentities(const std::string& address, Ancestor ancestor);
  static void StopIdentitiesForParticle(const std::string& address, Ancestor ancestor, bool withChildren,
                                        rt::ParticleStopBehavior stopBehavior);
  static void DestoryIdentities(const std::string& address, Ancestor ancestor);

  // These act on all identities below the holders whose objects have that name; a blank name means all holders. Showing
  // and playing first spawn the effect of a holder that is empty and does not load by itself.
  static void ShowHolders(const std::string& holderName, Ancestor ancestor, bool isSyncLayer = false);
  static void HideHolders(const std::string& holderName, Ancestor ancestor);
  static void PlayHolders(const std::string& holderName, Ancestor ancestor, bool isSyncLayer = false);
  static void StopHolders(const std::string& holderName, Ancestor ancestor);
  static void StopHoldersForParticle(const std::string& holderName, Ancestor ancestor, bool withChildren,
                                     rt::ParticleStopBehavior stopBehavior);
  static void DestoryHolders(const std::string& holderName, Ancestor ancestor);
  // Spawns one more in each holder, whatever it holds.
  static void NewIdentityFromHolder(const std::string& holderName, Ancestor ancestor, bool isSyncLayer = false);
  // Spawns an inactive one in each holder that is empty.
  static void PreloadHolders(const std::string& holderName, Ancestor ancestor, bool isSyncLayer = false);
  // These return the identities of the first matching holder: the active ones, or all.
  static Identities GetIdentities(const std::string& holderName, Ancestor ancestor);
  static Identities GetIdentitiesInactive(const std::string& holderName, Ancestor ancestor);
};

}  // namespace App::Main
