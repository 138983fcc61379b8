#pragma once
#include <deque>
#include <unordered_map>

#include "services/zqv/aud/Aud.h"
#include "services/zqv/res/Res.h"

namespace ZQV::Impl::Aud::Default {

using ::ZQV::Aud;

// Loads clips by address through a resource manager, and turns to the manager of each sub-app that starts.
class ResourceAudioLoader : public rt::Object, public Aud::IAudioLoader, public Aud::IAudioCrossSceneMarker {
  RT_OBJECT(ResourceAudioLoader)
  static constexpr const char* kManagerName = "ZQV.Aud";
  // Filled in by the sub-app system: has BindToCurrentSubApp called when a sub-app that is created later starts.
  static inline void (*AddStageHandler)(const rt::Ref<ResourceAudioLoader>& loader) = nullptr;
  // Returns the id of the current sub-app, or an empty string when there is none.
  static std::string GetCurrentSubAppId();

  // Unless it was given one, it asks for its app's manager on first need: channels and volumes work without assets.
  const rt::Ref<Res::IResourceManager>& GetResManager();
  void SetResManager(rt::Ref<Res::IResourceManager> manager) { _resManager = std::move(manager); }

  rt::Ref<rt::AudioClip> Load(const std::string& key, const std::string& language, bool crossScene) override;
  rt::Task<rt::Ref<rt::AudioClip>> LoadAsync(std::string key, std::string language, bool crossScene,
                                             rt::CancelToken token) override;
  void MarkCrossScene(const std::string& key) override;
  void UnmarkCrossScene(const std::string& key) override { Unload(key); }
  // Takes that sub-app's manager, and disposes the one before with its clips.
  void BindToCurrentSubApp();

 protected:
  // Sets the loader's manager and app id, and adds it as a stage handler. Constructors call this last.
  void Start(rt::Ref<Res::IResourceManager> manager, std::string appId);
  void Unload(const std::string& key);

 private:
  bool HasManager() { return GetResManager() && !_resManager->GetDisposed(); }

  rt::Ref<Res::IResourceManager> _resManager;
  std::string _appId;
};

// Leaves it to the manager to release clips, at the next scene switch.
class DefaultAudioLoader : public ResourceAudioLoader {
  RT_OBJECT(DefaultAudioLoader)
  // Without a manager it takes that of the app id: by default the current sub-app's, else the app's own.
  DefaultAudioLoader(rt::Ref<Res::IResourceManager> manager, std::string appId);
  void HandleReleasePolicy(const std::string&, Aud::ReleasePolicy) override {}
};

// Also releases clips by how they are played.
class SmartAudioLoader : public ResourceAudioLoader {
  RT_OBJECT(SmartAudioLoader)
  explicit SmartAudioLoader(int32_t autoLimit = 20, int32_t smartLimit = 5)
      : SmartAudioLoader(nullptr, autoLimit, smartLimit) {}
  // Without a manager it takes that of the current sub-app, and throws NullReferenceException when there is none.
  explicit SmartAudioLoader(rt::Ref<Res::IResourceManager> manager, int32_t autoLimit = 20, int32_t smartLimit = 5);

  int32_t AutoLimit;   // the clips of so many of the last Auto plays stay loaded
  int32_t SmartLimit;  // a clip is released after each of so many Smart plays, and stays loaded from then on

  void HandleReleasePolicy(const std::string& key, Aud::ReleasePolicy releasePolicy) override;

 private:
  std::deque<std::string> _autoQueue;
  std::unordered_map<std::string, int32_t> _smartDic;
};

}  // namespace ZQV::Impl::Aud::Default
