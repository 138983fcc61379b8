/*
 * Keeps install and update facts for each sub-app, with those of its segments inside the sub-app's
 * own entry. Lookups replace a missing or expired entry by an empty one, so when a sub-app's entry
 * goes, its segments go with it.
 */
#include "app-3d/launch-procedures/SubAppBasicInfoCache.h"

#include <random>

#include "engine/core/Describe.h"
#include "engine/core/text/Format.h"
#include "engine/tasks/Time.h"

namespace App::Main {

RT_CLASS(SubAppBasicInfoCache);
RT_CLASS(SubAppBasicInfoCache::Info);
RT_CLASS(SubAppBasicInfoCache::InfoData, RT_BASES(SubAppBasicInfoCache::Info));
RT_CLASS(SubAppBasicInfoCache::InstallUpdateInfo, RT_BASES(SubAppBasicInfoCache::Info));

namespace {

// Entries that came together do not go together.
double GetNextExpireTime() {
  static std::minstd_rand random(std::random_device{}());
  std::uniform_real_distribution<double> share(0.8, 1.2);
  // With 60 seconds and a share from 0.8 to 1.2, an entry lives 48 to 72 seconds from its making;
  // setting a fact does not prolong that.
  return rt::Time::GetRealTime() + SubAppBasicInfoCache::EXPIRE_SECONDS * share(random);
}

}  // namespace

SubAppBasicInfoCache::Info::Info(std::string label, LoggerFn loggerFn)
    : _label(std::move(label)), _loggerFn(std::move(loggerFn)), _expireTime(GetNextExpireTime()) {}

bool SubAppBasicInfoCache::Info::GetExpired() const { return rt::Time::GetRealTime() > _expireTime; }

void SubAppBasicInfoCache::Info::Set(std::optional<bool>& fact, bool value, const char* kind) {
  fact = value;
  _loggerFn(rt::Format("设置子包信息缓存({0}), {1}: {2}", kind, _label, value));
}

SubAppBasicInfoCache::SubAppBasicInfoCache(rt::Ref<ZQV::ILogger> logger)
    : _log([logger](const std::string& text) { logger ? logger->Info(text) : ZQV::Log::Info(text); }) {}

void SubAppBasicInfoCache::Purge() {
  _log("清除子包信息缓存");
  _cacheDb.clear();
}

rt::Ref<SubAppBasicInfoCache::InfoData> SubAppBasicInfoCache::GetSubAppInfo(const std::string& id) {
  auto& info = _cacheDb[id];
  // A caller that still holds the expired entry has a detached object: facts set there no longer
  // reach the cache.
  if (!info || info->GetExpired()) info = rt::New<InfoData>(id, _log);
  return info;
}

rt::Ref<SubAppBasicInfoCache::InstallUpdateInfo> SubAppBasicInfoCache::GetSegmentInfo(const std::string& id,
                                                                                      const std::string& segment) {
  // The reference outlives the temporary Ref because _cacheDb still owns the sub-app's entry.
  auto& info = GetSubAppInfo(id)->segments[segment];
  if (!info || info->GetExpired()) info = rt::New<InstallUpdateInfo>(id, segment, _log);
  return info;
}

void SubAppBasicInfoCache::RemoveCache(const std::string& id) {
  _log("删除子包信息缓存: " + id);
  _cacheDb.erase(id);
}

void SubAppBasicInfoCache::RemoveCache(const std::string& id, const std::string& segment) {
  _log("删除子包信息缓存: " + id + "|" + segment);
  // The lookup makes entries, so this leaves an empty one for an id that had none.
  GetSubAppInfo(id)->segments.erase(segment);
}

}  // namespace App::Main
