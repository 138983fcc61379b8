/*
 * Plays groups of effect clips under nodes near the player. OnCreated picks the resource manager,
 * makes the cancel token and starts the clips marked for it; Play starts the rest. Both go through
 * RunClip, which waits out the delay, loads the template, creates or reuses the instance and
 * starts its particles. Stop, Hide and Destroy act on the instance found by node and name, and
 * also note the current run count, by which runs still waiting or loading see that they are
 * outdated.
 */
#include "scene-tools/effects/EffectPlayer.h"

#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "engine/core/text/Text.h"
#include "engine/files/Path.h"
#include "engine/scene/SceneManager.h"
#include "engine/scene/content/Copy.h"
#include "scene-tools/effects/EffectIdentity.h"
#include "scene-tools/effects/internal/Spawning.h"
#include "sub-apps/sub-app-system/launching/SubAppSystem.h"

namespace App::Main::Effects {

RT_CLASS(EffectPlayer, RT_BASES(rt::Behaviour), RT_FIELD(_asset), RT_FIELD(_useCustomRes), RT_FIELD(_resName));

namespace {

using rt::Ref;
using rt::SceneObject;

constexpr const char* kLoadFailed = "特效加载失败：";

Ref<ZQV::Res::IResourceManager> defaultRes;
const rt::StateReset reset([] { defaultRes = nullptr; });

const char* FlagText(bool flag) { return flag ? "True" : "False"; }
// An address like "effects/Splash.prefab" gives "Splash". Clips from different folders with the
// same file name therefore share one instance when they have the same node.
std::string InstanceName(const EffectClip& clip) { return rt::Path::GetFileNameWithoutExtension(clip.GetAddress()); }

Ref<SceneObject> FindBelow(const Ref<rt::Transform>& node, std::string_view path) {
  Ref<rt::Transform> found = node && !path.empty() ? node->Find(path) : nullptr;
  return found ? found->GetSceneObject() : nullptr;
}

Ref<SceneObject> FindInactive(std::string_view path) {
  while (path.ends_with('/')) path.remove_suffix(1);
  // For "Town/House/Door" the root must be named "Town" and "House/Door" is looked up below it.
  // Without a slash the root itself is the result.
  const size_t slash = path.find('/');
  for (const Ref<SceneObject>& root : rt::SceneManager::GetActiveScene()->GetRootObjects()) {
    if (root->GetName() != path.substr(0, slash)) continue;
    // The first root of that name settles the search; a later one with the same name is not tried.
    return slash == path.npos ? root : FindBelow(root->GetTransform(), path.substr(slash + 1));
  }
  return nullptr;
}

void ApplyTransformInfo(const SceneObject& instance, const std::string& positionKey) {
  // An instance without an EffectIdentity on its own object keeps its place.
  if (auto identity = instance.GetComponent<EffectIdentity>()) identity->UseTransformInfo(positionKey);
}

void PlayParticle(SceneObject& instance) {
  // An instance that was left inactive by Hide, or by a clip that is disabled after its stop,
  // comes back here when it is played again.
  instance.SetActive(true);
  for (const auto& system : instance.GetComponentsInChildren<rt::ParticleSystem>()) system->Play();
}

}  // namespace

const Ref<ZQV::Res::IResourceManager>& EffectPlayer::GetDefault() { return defaultRes; }
void EffectPlayer::SetDefault(Ref<ZQV::Res::IResourceManager> resourceManager) {
  defaultRes = std::move(resourceManager);
}

ZQV::ILogger& EffectPlayer::GetLogger() const {
  // The logger is fetched on first use and kept in a mutable field, so that const lookups can log
  // as well.
  if (!_logger) _logger = ZQV::Log::GetLogger("EffectPlayer", ZQV::LogLevel::Warning);
  return *_logger;
}

void EffectPlayer::OnCreated() {
  // The manager and the token must be set before the loop below, as the runs started there load
  // with both.
  ChooseRes();
  _source = rt::New<rt::CancelSource>();
  _token = _source->GetToken();
  if (!_asset) return;
  // The loop goes over a copy of the groups, so it stays valid if something that a run sets off
  // changes the asset's list.
  for (const Ref<EffectGroup>& group : std::vector(_asset->Groups))
    for (const Ref<EffectClip>& clip : GetClipsOrComplain(group->GetName()))
      if (clip->GetPlayOnStart() || clip->GetUsePreload())
        RunClip(clip, clip->GetPlayOnStart() ? Goal::Spawn : Goal::Preload, "").Forget();
}

void EffectPlayer::ChooseRes() {
  if (_useCustomRes) {
    if (const auto& app = Kestrum::Nimbo::SubAppSys::SubAppSystem::GetCurrentSubApp())
      _res = ZQV::Res::FindManager(_resName, app->GetAppId());
    if (!_res) GetLogger().Error("获取资源管理器实例失败: " + _resName + "，使用默认的AppCore.Res");
  }
  // This also serves as the fallback when the custom manager was not found. If there is no default
  // either, the field stays null and CanLoad reports it at the first load.
  if (!_res) _res = defaultRes;
}

void EffectPlayer::OnDestroyed() {
  // There is no source if OnCreated has not run. Otherwise it is cancelled before it is disposed,
  // so that waits and loads holding the token learn of it.
  if (!_source) return;
  _source->Cancel();
  _source->Dispose();
}

Ref<EffectGroup> EffectPlayer::FindGroup(const std::string& key) const {
  if (!_asset) return nullptr;
  auto found = std::ranges::find_if(_asset->Groups, [&](const auto& group) { return group->GetName() == key; });
  return found == _asset->Groups.end() ? nullptr : *found;
}

Ref<EffectGroup> EffectPlayer::GetGroup(const std::string& key) const {
  // An unknown key gives none without a log; only an empty one is an error.
  if (!key.empty()) return FindGroup(key);
  GetLogger().Error("主键名不能为空");
  return nullptr;
}

EffectPlayer::Clips EffectPlayer::GetClips(const std::string& key) const {
  Ref<EffectGroup> group = FindGroup(key);
  // The clips are returned as a list of their own, so callers can go on looping while the group
  // changes.
  return group ? group->GetClips() : Clips();
}

EffectPlayer::Clips EffectPlayer::GetClipsOrComplain(const std::string& key) const {
  return GetGroup(key) ? GetClips(key) : Clips();
}

Ref<EffectClip> EffectPlayer::GetClip(const std::string& clipID) const {
  if (!_asset) return nullptr;
  for (const Ref<EffectGroup>& group : _asset->Groups)
    for (const Ref<EffectClip>& clip : group->GetClips())
      if (clip->GetID() == clipID) return clip;
  return nullptr;
}

void EffectPlayer::Play(const std::string& key, const std::string& positionKey) {
  // This holds the player during the loop, since activating an effect can run other code that lets
  // go of it.
  Ref self(this);
  for (const Ref<EffectClip>& clip : GetClipsOrComplain(key)) {
    // This is only a warning: the clip is still loaded and spawned, and RunClip then leaves it
    // inactive and does not play it.
    if (clip->GetDisableAfterInstantiate())
      GetLogger().Warning(fmt::format("主键名: {0}， 特效路径: {1}，配置了加载后隐藏: {2}, 该特效播放后将被禁用", key,
                                      clip->GetAddress(), FlagText(true)));
    RunClip(clip, Goal::Play, positionKey).Forget();
  }
}

rt::Task<> EffectPlayer::RunClip(Ref<EffectClip> clip, Goal goal, std::string positionKey) {
  if (!clip->GetEnabled()) co_return;
  // The number is taken before any wait. If run 5 is waiting and Hide notes 5, then 5 >= 5 ends
  // it; a later Play gets run 6 and goes ahead.
  const int64_t run = ++_runs;
  if (clip->GetDelayTime() > 0 && !co_await WaitForEffect(clip->GetDelayTime(), _token)) co_return;
  // This must stay a reference, so that the test after the load sees what Hide or Destroy wrote
  // meanwhile. Entries of a std::map do not move on insertion, and a new one is 0, below the first
  // run, 1.
  const int64_t& ended = _destoryOrHides[clip.Get()];
  if (ended >= run) co_return;
  const bool spawns = goal != Goal::Preload;
  Ref<SceneObject> original;
  if (clip->GetUseAsync()) {
    original = co_await LoadClipAsync(clip);
  } else if ((original = LoadClip(*clip))) {
    GetLogger().Info(fmt::format("特效加载: {0} isInstantiate: {1}, isActive: {2}", clip->GetAddress(),
                                 FlagText(spawns), FlagText(spawns && !clip->GetDisableAfterInstantiate())));
  }
  // A preload ends here with its template loaded. A stop holds back only runs begun by Play, while
  // a hide or destroy also ends those begun by OnCreated.
  if (!original || !spawns || ended >= run || (goal == Goal::Play && _stops[clip.Get()] >= run)) co_return;
  // A key passed to Play takes precedence over the clip's own.
  Ref<SceneObject> instance = CreateEffect(original, *clip, positionKey.empty() ? clip->GetPositionKey() : positionKey);
  if (instance && goal == Goal::Play && !clip->GetDisableAfterInstantiate()) PlayParticle(*instance);
}

bool EffectPlayer::CanLoad(const std::string& address) const {
  if (address.empty())
    GetLogger().Error("特效Addressable地址为空，特效加载失败");
  else if (!_res)
    GetLogger().Error("资源管理器ZQV.Res.IResourceManager未被初始化");
  return !address.empty() && _res;
}

Ref<SceneObject> EffectPlayer::LoadClip(const EffectClip& clip) {
  const std::string address = clip.GetAddress();
  if (!CanLoad(address)) return nullptr;
  Ref<SceneObject> original = LoadEffectTemplate(*_res, address);
  if (!original) GetLogger().Error(kLoadFailed + address);
  return original;
}

rt::Task<Ref<SceneObject>> EffectPlayer::LoadClipAsync(Ref<EffectClip> clip) {
  const std::string address = clip->GetAddress();
  // A player that is already cancelled ends quietly, whereas a cancellation during the load is
  // logged as a failure below.
  if (_token.IsCancelled() || !CanLoad(address)) co_return nullptr;
  Ref<SceneObject> original = co_await LoadEffectTemplateAsync(_res, address, _token);
  if (original && !_token.IsCancelled()) co_return original;
  GetLogger().Error(kLoadFailed + address);
  co_return nullptr;
}

Ref<SceneObject> EffectPlayer::CreateEffect(const Ref<SceneObject>& original, const EffectClip& clip,
                                            const std::string& positionKey) {
  Ref<rt::Transform> node = FindTransform(clip.GetNodePath());
  if (!node) {
    GetLogger().Error("无法找到挂载节点：" + clip.GetNodePath());
    return nullptr;
  }
  // An existing instance is taken again, so repeated plays do not pile up copies. Its placement
  // and layer are still applied anew below.
  Ref<SceneObject> instance = FindBelow(node, InstanceName(clip));
  if (!instance) {
    instance = rt::Copy(original, node);
    if (!instance) return nullptr;  // it has destroyed itself
    // The name is what FindInstance looks for; without it, Stop, Hide and Destroy would not find
    // this instance.
    instance->SetName(InstanceName(clip));
    instance->SetActive(!clip.GetDisableAfterInstantiate());
    GetLogger().Info("特效实例化OK: " + clip.GetAddress());
  }
  ApplyTransformInfo(*instance, positionKey);
  // A layer set on the clip wins over that of the mount node, and with neither flag the instance
  // keeps its layers.
  if (clip.GetOverrideLayer() || clip.GetUpdateLayer())
    SyncGameLayer(*instance, clip.GetOverrideLayer() ? clip.GetLayer() : node->GetSceneObject()->GetLayer());
  return instance;
}

void EffectPlayer::Stop(const std::string& key, bool withChildren, rt::ParticleStopBehavior stopBehavior) {
  Ref self(this);
  for (const Ref<EffectClip>& clip : GetClipsOrComplain(key)) {
    // This is noted even when there is no instance yet, because that is when a delayed or loading
    // run has to be held back.
    _stops[clip.Get()] = _runs;
    Ref<SceneObject> instance = FindInstance(*clip);
    if (!instance) continue;
    for (const auto& system : instance->GetComponentsInChildren<rt::ParticleSystem>())
      system->Stop(withChildren, stopBehavior);
    // The object is deactivated right after the stop, without waiting for particles that are still
    // alive.
    if (clip->GetDisableAfterStop()) instance->SetActive(false);
  }
}

void EffectPlayer::Hide(const std::string& key) {
  Ref self(this);
  for (const Ref<EffectClip>& clip : GetClipsOrComplain(key)) {
    // Disabled clips are passed over, so an instance spawned before its clip was disabled stays as
    // it is. Stop makes no such test.
    if (!clip->GetEnabled()) continue;
    _destoryOrHides[clip.Get()] = _runs;
    if (Ref<SceneObject> instance = FindInstance(*clip)) instance->SetActive(false);
  }
}

void EffectPlayer::Destroy(const std::string& key, bool immediate) {
  Ref self(this);
  for (const Ref<EffectClip>& clip : GetClipsOrComplain(key)) {
    if (!clip->GetEnabled()) continue;
    _destoryOrHides[clip.Get()] = _runs;
    // The node is looked up again only when no instance was found, to tell a missing effect from a
    // missing node in the log.
    if (Ref<SceneObject> instance = FindInstance(*clip))
      immediate ? instance->DestroyImmediate() : Discard(instance);
    else if (FindTransform(clip->GetNodePath()))
      GetLogger().Warning("在" + key + "下，不存在特效对象：" + InstanceName(*clip));
    else
      GetLogger().Warning("在" + key + "下，无法找到挂载节点：" + clip->GetNodePath());
  }
}

void EffectPlayer::ChangeTransform(const std::string& key, const std::string& positionKey) {
  // This reaches existing instances only; a run still under way keeps the key it was started with.
  for (const Ref<EffectClip>& clip : GetClipsOrComplain(key))
    if (Ref<SceneObject> instance = FindInstance(*clip)) ApplyTransformInfo(*instance, positionKey);
}

std::optional<std::vector<Ref<rt::Transform>>> EffectPlayer::FindPlayings(const std::string& key) const {
  // An unknown group gives nullopt and a known one without instances an empty list. Whether an
  // instance is active or its particles run is not tested.
  if (!GetGroup(key)) return std::nullopt;
  std::vector<Ref<rt::Transform>> playings;
  for (const Ref<EffectClip>& clip : GetClips(key))
    if (Ref<SceneObject> instance = FindInstance(*clip)) playings.push_back(instance->GetTransform());
  return playings;
}

Ref<SceneObject> EffectPlayer::FindInstance(const EffectClip& clip) const {
  // The lookup is repeated on each call, so an instance that was renamed or moved to another node
  // is no longer found.
  return FindBelow(FindTransform(clip.GetNodePath()), InstanceName(clip));
}

Ref<rt::Transform> EffectPlayer::FindTransform(const std::string& scenePath) const {
  // A run may get here after the player was destroyed, when its parent can no longer be asked for.
  if (scenePath.empty() || IsDestroyed()) return nullptr;
  Ref<rt::Transform> parent = GetTransform()->GetParent();
  if (scenePath == PREFAB_ROOT) return parent;
  Ref<SceneObject> node = FindObject(scenePath, parent);
  return node ? node->GetTransform() : nullptr;
}

Ref<SceneObject> EffectPlayer::FindObject(std::string_view path, const Ref<rt::Transform>& root) {
  if (root) return FindBelow(root, path);
  while (path.starts_with('/')) path.remove_prefix(1);
  if (path.empty()) return nullptr;
  // Leading slashes are removed and exactly one is put back, so "Town/House" and "//Town/House"
  // are both looked up as "/Town/House".
  Ref<SceneObject> active = SceneObject::Find("/" + std::string(path));
  return active ? active : FindInactive(path);
}

}  // namespace App::Main::Effects
