#pragma once
#include "engine/core/OrderedMap.h"
#include "services/zqv/log/Log.h"

namespace App::Main {

// Remembers for a minute whether sub-apps and their segments are installed and up to date. So far nobody enters
// anything; those who rewrite a sub-app's files already empty it.
class SubAppBasicInfoCache : public rt::Object {
  RT_OBJECT(SubAppBasicInfoCache)
 public:
  static constexpr int32_t EXPIRE_SECONDS = 60;
  using LoggerFn = rt::Action<const std::string&>;

  // What is known of one of them. Unknown facts read as false.
  class Info : public rt::Object {
    RT_OBJECT(Info)
    Info(std::string label, LoggerFn loggerFn);
    bool HasInstallInfo() const { return _installed.has_value(); }
    bool HasUpdateInfo() const { return _needsUpdate.has_value(); }
    bool GetInstalled() const { return _installed.value_or(false); }
    void SetInstalled(bool value) { Set(_installed, value, "install"); }
    bool GetNeedsUpdate() const { return _needsUpdate.value_or(false); }
    void SetNeedsUpdate(bool value) { Set(_needsUpdate, value, "update"); }
    bool GetExpired() const;

   private:
    void Set(std::optional<bool>& fact, bool value, const char* kind);
    std::optional<bool> _installed, _needsUpdate;
    const std::string _label;
    const LoggerFn _loggerFn;
    const double _expireTime;
  };
  class InstallUpdateInfo : public Info {
    RT_OBJECT(InstallUpdateInfo)
    InstallUpdateInfo(const std::string& parentId, const std::string& segmentName, LoggerFn loggerFn)
        : Info(parentId + "|" + segmentName, std::move(loggerFn)), ParentId(parentId), SegmentName(segmentName) {}
    const std::string ParentId, SegmentName;
  };
  class InfoData : public Info {
    RT_OBJECT(InfoData)
    InfoData(const std::string& id, LoggerFn loggerFn) : Info(id, std::move(loggerFn)), Id(id) {}
    const std::string Id;
    rt::OrderedMap<std::string, rt::Ref<InstallUpdateInfo>> segments;
  };

  explicit SubAppBasicInfoCache(rt::Ref<ZQV::ILogger> logger);
  void Purge();
  // These make an entry where there is none, or an old one.
  rt::Ref<InfoData> GetSubAppInfo(const std::string& id);
  rt::Ref<InstallUpdateInfo> GetSegmentInfo(const std::string& id, const std::string& segment);
  void RemoveCache(const std::string& id);
  void RemoveCache(const std::string& id, const std::string& segment);

 private:
  const LoggerFn _log;
  rt::OrderedMap<std::string, rt::Ref<InfoData>> _cacheDb;
};

}  // namespace App::Main
