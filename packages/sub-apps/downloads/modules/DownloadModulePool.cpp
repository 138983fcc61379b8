#include "sub-apps/downloads/modules/DownloadModulePool.h"

#include <algorithm>

#include "engine/core/Describe.h"
#include "engine/core/text/Format.h"
#include "engine/core/text/Text.h"
#include "engine/tasks/Delay.h"
#include "engine/tasks/Time.h"
#include "foundation/union/DidavUrezi.h"
#include "services/zqv/cheat/Cheat.h"
#include "services/zqv/fidi/FiDi.h"
#include "services/zqv/log/Log.h"

namespace App::Main {

static std::string KeyOf(const std::string& url, const ::ZQV::DL::ComplexDownloadOptions& options) {
  return url + "\n" + rt::ToLower(options.Checksum.value_or(""));
}

bool DownloadModulePool::DownloadInfo::IsHandledProperly(const std::string& folder) const {
  auto handle = _handles.find(folder);
  return handle != _handles.end() && handle->second.handledProperly;
}

bool DownloadModulePool::DownloadInfo::IsHeld(const std::string& folder) {
  auto handle = _handles.find(folder);
  if (handle == _handles.end() || handle->second.module.IsNull()) return false;
  if (!handle->second.token.IsCancelled()) return true;
  handle->second = {};
  return false;
}

rt::Task<> DownloadModulePool::DownloadInfo::WaitForChance(std::string folder, rt::CancelToken token) {
  while (!IsHandledProperly(folder) && IsHeld(folder)) co_await rt::NextFrame(token);
}

bool DownloadModulePool::DownloadInfo::BeginHandle(const std::string& folder, const rt::Ref<rt::Object>& module,
                                                   const rt::CancelToken& token) {
  if (IsHandledProperly(folder) || IsHeld(folder)) return false;
  _handles[folder] = {.module = module, .token = token};
  return true;
}

void DownloadModulePool::DownloadInfo::EndHandle(const std::string& folder, const rt::Ref<rt::Object>& module) {
  auto handle = _handles.find(folder);
  if (handle == _handles.end() || handle->second.module.IsNull() || !(handle->second.module == module)) return;
  handle->second = {.handledProperly = true};
  // Others may want it in another folder.
  if (ReferenceCount <= 1) DeleteFile();
}

void DownloadModulePool::DownloadInfo::GiveUpHandle(const std::string& folder, const rt::Ref<rt::Object>& module) {
  auto handle = _handles.find(folder);
  if (handle != _handles.end() && handle->second.module == module) _handles.erase(folder);
}

bool DownloadModulePool::DownloadInfo::ForgetHandled(const std::string& folder) {
  _handles.erase(folder);
  return !_fileDeleted;
}

bool DownloadModulePool::DownloadInfo::CanBeJoined(const std::string& folder) const {
  if (IsHandledProperly(folder)) return true;
  return !_fileDeleted && !Detail->GetException();
}

void DownloadModulePool::DownloadInfo::DeleteFile() {
  if (!std::exchange(_fileDeleted, true)) ::ZQV::FiDi::Delete(Detail->GetDestinationPath());
}

std::string DownloadModulePool::DownloadInfo::ToString() const {
  bool handled = std::ranges::any_of(_handles, [](const auto& handle) { return handle.second.handledProperly; });
  return rt::Format("{0} to {1}, ref: {2}, handled: {3}", Detail->GetUrl(), Detail->GetDestinationPath(),
                    ReferenceCount, handled);
}

const rt::Ref<DownloadModulePool>& DownloadModulePool::GetIns() {
  static const rt::Ref<DownloadModulePool> ins = rt::New<DownloadModulePool>();
  return ins;
}

void DownloadModulePool::AddCheats() {
  if (!::Kestrum::Zaziv::DidavUrezi::CheatEnabled) return;
  if (auto group = ::ZQV::Cheat::GetGroup(::ZQV::Cheat::GROUP_NIMBO))
    group->AddCheat(::ZQV::Cheat::Entry::Button("打印正在下载的子包文件", [] { GetIns()->PrintDownloads(); }));
}

void DownloadModulePool::PrintDownloads() {
  std::vector<std::string> lines;
  for (const auto& [key, info] : _downloadInfos) lines.push_back(info->ToString());
  ::ZQV::Log::Info(rt::Join("\n", lines));
}

rt::Ref<DownloadModulePool::DownloadInfo> DownloadModulePool::BeginDownload(
    const std::string& url, const std::string& fileName, const std::string& folder,
    const rt::Ref<DL::ComplexDownloadOptions>& options) {
  const std::string key = KeyOf(url, *options);
  auto known = _downloadInfos.find(key);
  if (known != _downloadInfos.end() && known->second->CanBeJoined(folder)) {
    ++known->second->ReferenceCount;
    ::ZQV::Log::Info(known->second->ToString());
    return known->second;
  }
  auto info = rt::New<DownloadInfo>(DL::DownloadFile(url, fileName, options));
  _downloadInfos[key] = info;
  return info;
}

void DownloadModulePool::EndDownload(const rt::Ref<DownloadInfo>& info) {
  if (--info->ReferenceCount > 0) return;
  info->Detail->Dispose();
  // Who had to start anew has taken its place.
  auto known = _downloadInfos.find(KeyOf(info->Detail->GetUrl(), *info->Detail->GetOptions()));
  if (known != _downloadInfos.end() && known->second == info) _downloadInfos.erase(known);
  bool unpacked = std::ranges::any_of(info->_handles, [](auto& handle) { return handle.second.handledProperly; });
  if (unpacked) info->DeleteFile();
}

void DownloadModulePool::EndDownload(const std::string& url) {
  auto known = std::ranges::find_if(_downloadInfos, [&](auto& each) { return each.second->Detail->GetUrl() == url; });
  if (known != _downloadInfos.end()) EndDownload(rt::Ref<DownloadInfo>(known->second));
}

bool DownloadModulePool::IsInUse(const std::string& path) const {
  return std::ranges::any_of(_downloadInfos,
                             [&](auto& each) { return each.second->Detail->GetDestinationPath() == path; });
}

bool DownloadModulePool::IsInUnsafeMode(const std::string& appId) {
  auto found = _unsafeSubApps.find(appId);
  if (found == _unsafeSubApps.end()) return false;
  if (found->second >= rt::Time::GetAwakeTime()) return true;
  _unsafeSubApps.erase(found);
  return false;
}

void DownloadModulePool::EnterUnsafeMode(const std::string& appId) {
  _unsafeSubApps[appId] = rt::Time::GetAwakeTime() + 60;
}

RT_CLASS(DownloadModulePool);

}  // namespace App::Main
