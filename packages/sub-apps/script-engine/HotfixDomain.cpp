#include "sub-apps/script-engine/HotfixDomain.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/text/Format.h"
#include "engine/tasks/Delay.h"
#include "engine/tween/Tweens.h"
#include "foundation/core3d/AppCfg3D.h"

namespace Kestrum::Nimbo::ScriptEngine {

RT_CLASS(HotfixDomain);

namespace {

constexpr const char* kCommonEntry = "Hotfix.AppBehaviour";

std::string GetMappedAppId() { return Zaziv::Core3D::AppCfg3D::MapAppId.value_or(""); }

void CheckAppId(const std::string& appId, const std::string& assemblyName, std::string_view builtFor) {
  const std::string domain = "[HotfixDomain] 热更程序集 " + assemblyName;
  if (builtFor.empty()) throw rt::ArgumentException(domain + " 没有指定 AppId 元数据");
  std::string mapped = GetMappedAppId();
  if (builtFor != appId && !mapped.empty() && builtFor != mapped) {
    throw rt::ArgumentException(
        rt::Format("{0} 指定的 AppId 元数据 ({1}) 与域 AppId ({2}) 不匹配", domain, builtFor, appId));
  }
}

bool HasMethod(const rt::Type& type, const char* name) {
  rt::Type::Found method = type.FindMethod(name);
  return method && method->kind == rt::MemberKind::Method;
}

}  // namespace

void HotfixDomain::CheckAppId(const std::string& appId, const rt::Module::Info& assembly) {
  auto entry = std::ranges::find(assembly.metadata, "AppId", &std::pair<std::string, std::string>::first);
  ScriptEngine::CheckAppId(appId, assembly.name, entry == assembly.metadata.end() ? "" : entry->second);
}

HotfixDomain::HotfixDomain(std::string appId, std::string alias, rt::Ref<rt::Module> assembly, bool isHotUpdateRuntime)
    : _appId(std::move(appId)),
      _alias(std::move(alias)),
      _assembly(std::move(assembly)),
      _assemblyHash(_assembly->GetHash()),
      _assemblyName(_assembly->GetName()),
      _assemblyFullName(_assembly->GetFullName()),
      _isHotUpdateRuntime(isHotUpdateRuntime),
      _segmentName(_assembly->GetMetadata("SegmentName")) {
  ScriptEngine::CheckAppId(_appId, _assemblyName, _assembly->GetMetadata("AppId"));
  rt::Log("[3D] HotfixDomain. Created: " + ToString());
}

std::string HotfixDomain::ToString() const {
  return rt::Format(
      "AppId: {0}, FileName: {1}, AssemblyName: {2}, AssemblyHash: {3}, AssemblyFullName: {4}, State: {5}", _appId,
      _alias, _assemblyName, _assemblyHash, _assemblyFullName, _state);
}

const rt::Type* HotfixDomain::GetSSceneType() const {
  throw rt::NotSupportedException("[HotfixDomain] 热更程序集 " + _assemblyName + " 不支持获取 SSceneType");
}

const rt::Type* HotfixDomain::GetType(const std::string& typeName) const {
  if (rt::Ref<rt::Module> assembly = GetAssembly()) return assembly->FindType(typeName);
  rt::LogError("[HotfixDomain] 热更程序集 " + _assemblyName + " 未加载或已被释放");
  return nullptr;
}
rt::Ref<rt::Object> HotfixDomain::CreateInstance(const std::string& typeName) const {
  const rt::Type* type = GetType(typeName);
  return type ? CreateInstance(*type) : nullptr;
}
rt::Ref<rt::Object> HotfixDomain::CreateInstance(const rt::Type& type) const {
  if (!GetAssembly()) throw rt::ArgumentException("[HotfixDomain] 热更程序集 " + _assemblyName + " 未加载或已被释放");
  return type.Make();
}

std::string HotfixDomain::GetAppBehaviourClassName() const {
  std::string name = GetMappedAppId();
  if (name.empty()) name = _appId;
  if (GetIsSegment()) name += "_" + _segmentName;
  std::ranges::replace(name, '.', '_');
  std::ranges::replace(name, '-', '_');
  return "Hotfix_" + name + ".AppBehaviour";
}

const rt::Type* HotfixDomain::FindEntry(const char* purpose) const {
  if (const rt::Type* own = _assembly->FindType(GetAppBehaviourClassName())) return own;
  if (const rt::Type* common = _assembly->FindType(kCommonEntry)) return common;
  rt::LogError(
      rt::Format("[HotfixDomain] 无法找到类型：{0} in {1} for {2}. {3}", kCommonEntry, _appId, purpose, _assemblyName));
  return nullptr;
}

rt::Task<> HotfixDomain::StartAsync(rt::Box startupOptions) {
  if (!_assembly) throw rt::ArgumentException("[HotfixDomain] 热更程序集 " + _assemblyName + " 未加载");
  const rt::Type* entry = FindEntry("Startup");
  _hasFailedToStart = !entry || !HasMethod(*entry, "Start");
  if (!entry) co_return;
  if (_hasFailedToStart) {
    rt::LogError(rt::Format("[HotfixDomain] 无法找到方法：Startup in {0} for Startup. {1}", entry->GetFullName(),
                            _assemblyName));
    co_return;
  }
  try {
    rt::Box arguments[] = {_appId, std::move(startupOptions)};
    // The entry object is not kept: its own task does that for as long as it needs it.
    rt::Task<> started = rt::AsTask(rt::Type::Invoke(*CreateInstance(*entry), "Start", arguments));
    if (!started) co_return;
    co_await std::move(started);
    _state = DomainState::Started;
  } catch (...) {
    _hasFailedToStart = true;
    rt::LogException(std::current_exception());
  }
}

rt::Task<> HotfixDomain::PreDispose() {
  co_await rt::Delay(0.03, rt::Clock::Unscaled);
  HotfixCleanup();
  InvokeAotCleanup();
}

void HotfixDomain::HotfixCleanup() {
  if (_state == DomainState::Disposed) return;
  if (!_assembly) return rt::LogError("[HotfixDomain] 热更程序集 " + _assemblyName + " 已被卸载，无法清理资源");
  _state = DomainState::Disposing;
  const rt::Type* entry = FindEntry("Destory");
  if (!entry) return;
  if (!HasMethod(*entry, "Destory"))
    return rt::LogError(rt::Format("[HotfixDomain] 无法找到方法：Destory in {0} for Destory", entry->GetFullName()));
  rt::Guarded([&] {
    rt::Type::Invoke(*CreateInstance(*entry), "Destory");
    _state = DomainState::Disposed;
  });
}

void HotfixDomain::InvokeAotCleanup() { rt::Tweens::KillAll(); }

}  // namespace Kestrum::Nimbo::ScriptEngine
