#include "services/zqv/temp-data/internal/TempDataProvider.h"

#include "engine/core/Describe.h"
#include "foundation/ksjson/KSJson.h"
#include "services/zqv/ModuleSteps.h"

namespace ZQV::Impl::TempData {

RT_CLASS(Default::TempDataProvider, RT_BASES(ZQV::TempData::ITempDataProvider));

struct Bootstrapper {
  static void Execute() { ::ZQV::TempData::TrySetTempDataProvider(rt::New<Default::TempDataProvider>()); }
};
static const ModuleSteps steps("TempData", Bootstrapper::Execute, ::ZQV::TempData::ClearEverything);

namespace Default {

using ::Kestrum::Brio::KSJson;

void TempDataProvider::Set(const std::string& key, rt::Box val, bool oneTimeUse) {
  _tempData[key] = {oneTimeUse, std::move(val)};
}

rt::Box TempDataProvider::Take(const std::string& key, bool* found) {
  auto at = _tempData.find(key);
  if (found) *found = at != _tempData.end();
  if (at == _tempData.end()) return {};
  if (!at->second.oneTimeUse) return at->second.val;
  rt::Box val = std::move(at->second.val);
  _tempData.erase(at);
  return val;
}

void TempDataProvider::SetString(const std::string& key, std::optional<std::string> val, bool oneTimeUse) {
  Set(key, val ? rt::Box(std::move(*val)) : rt::Box(), oneTimeUse);
}

std::optional<std::string> TempDataProvider::GetString(const std::string& key,
                                                       std::optional<std::string> defaultValue) {
  bool found;
  rt::Box val = Take(key, &found);
  if (found && val.IsEmpty()) return std::nullopt;
  return val.Is<std::string>() ? val.Get<std::string>() : defaultValue;
}

void TempDataProvider::SetJson(const std::string& key, const rt::Box& obj, bool oneTimeUse) {
  Set(key, KSJson::Deserialize(KSJson::Serialize(obj)), oneTimeUse);
}

rt::Ref<TempDataProvider::KSJsonObject> TempDataProvider::GetJson(const std::string& key,
                                                                  rt::Ref<KSJsonObject> defaultValue) {
  bool found;
  rt::Box val = Take(key, &found);
  if (found && val.IsEmpty()) return nullptr;
  return val.Is<KSJsonObject>() ? val.Get<rt::Ref<KSJsonObject>>() : defaultValue;
}

void TempDataProvider::Clear(const rt::Delegate<bool(const std::string&)>& predicate) {
  if (!predicate) return;
  std::vector<std::string> keys;
  for (auto& [key, info] : _tempData) keys.push_back(key);
  for (const std::string& key : keys) {
    if (predicate(key)) Remove(key);
  }
}

}  // namespace Default
}  // namespace ZQV::Impl::TempData
