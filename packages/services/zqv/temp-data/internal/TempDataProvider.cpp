/*
 * Keeps the values in a map from key to a typed box with a one-time flag, and makes this store
 * available to the facade. Setters end in Set and getters in Take, which removes a one-time entry
 * whatever type was asked for. The static ModuleSteps object at the end registers a start that
 * offers a new provider and a cleanup that drops it with its values.
 */
#include "foundation/ksjson/KSJson.h"
#include "services/zqv/ModuleSteps.h"
#include "services/zqv/temp-data/TempData.h"

namespace ZQV::Impl::TempData {
namespace Default {

class TempDataProvider : public rt::Object, public ::ZQV::TempData::ITempDataProvider {
  using KSJson = ::Kestrum::Brio::KSJson;
  using KSJsonObject = ::Kestrum::Brio::KSJsonObject;

  RT_LOCAL_OBJECT(TempDataProvider, ::ZQV::TempData::ITempDataProvider)
  void SetInt(const std::string& key, int32_t val, bool oneTimeUse) override { Set(key, val, oneTimeUse); }
  void SetFloat(const std::string& key, float val, bool oneTimeUse) override { Set(key, val, oneTimeUse); }
  void SetBool(const std::string& key, bool val, bool oneTimeUse) override { Set(key, val, oneTimeUse); }
  void SetString(const std::string& key, std::optional<std::string> val, bool oneTimeUse) override {
    // An absent string is stored as an empty box, so the key exists and GetString gives nullopt
    // rather than the default.
    Set(key, val ? rt::Box(std::move(*val)) : rt::Box(), oneTimeUse);
  }
  void SetJson(const std::string& key, const rt::Box& obj, bool oneTimeUse) override {
    Set(key, KSJson::Deserialize(KSJson::Serialize(obj)), oneTimeUse);
  }

  int32_t GetInt(const std::string& key, int32_t defaultValue) override { return Take(key).GetOr(defaultValue); }
  float GetFloat(const std::string& key, float defaultValue) override { return Take(key).GetOr(defaultValue); }
  bool GetBool(const std::string& key, bool defaultValue) override { return Take(key).GetOr(defaultValue); }
  std::optional<std::string> GetString(const std::string& key, std::optional<std::string> defaultValue) override {
    bool found;
    rt::Box val = Take(key, &found);
    // Take returns an empty box both for a missing key and for a stored null. With found set it
    // was a null; a missing key falls through to the default, as does a value of another type.
    if (found && val.IsEmpty()) return std::nullopt;
    return val.Is<std::string>() ? val.Get<std::string>() : defaultValue;
  }
  rt::Ref<KSJsonObject> GetJson(const std::string& key, rt::Ref<KSJsonObject> defaultValue) override {
    bool found;
    rt::Box val = Take(key, &found);
    if (found && val.IsEmpty()) return nullptr;
    return val.Is<KSJsonObject>() ? val.Get<rt::Ref<KSJsonObject>>() : defaultValue;
  }

  bool Has(const std::string& key) override { return _tempData.contains(key); }
  void Remove(const std::string& key) override { _tempData.erase(key); }
  void Clear() override { _tempData.clear(); }
  void Clear(const rt::Delegate<bool(const std::string&)>& predicate) override {
    if (!predicate) return;
    // The keys are copied first, because Remove would otherwise change the map under the loop.
    // Keys that the predicate itself adds aren't visited.
    std::vector<std::string> keys;
    for (auto& [key, info] : _tempData) keys.push_back(key);
    for (const std::string& key : keys) {
      if (predicate(key)) Remove(key);
    }
  }

 private:
  struct DataInfo {
    bool oneTimeUse = false;
    rt::Box val;
  };
  // Replaces the whole entry, flag included, so setting a one-time key again without the flag
  // makes it lasting.
  void Set(const std::string& key, rt::Box val, bool oneTimeUse) { _tempData[key] = {oneTimeUse, std::move(val)}; }
  // The value under the key, which is then gone if it is for one-time use. An empty box holds none, and `found` tells
  // whether it was there.
  rt::Box Take(const std::string& key, bool* found = nullptr) {
    auto at = _tempData.find(key);
    if (found) *found = at != _tempData.end();
    if (at == _tempData.end()) return {};
    if (!at->second.oneTimeUse) return at->second.val;
    // Moved out before the erase, which destroys the entry and invalidates the iterator.
    rt::Box val = std::move(at->second.val);
    _tempData.erase(at);
    return val;
  }

  rt::OrderedMap<std::string, DataInfo> _tempData;
};

}  // namespace Default

struct Bootstrapper {
  static void Execute() { ::ZQV::TempData::TrySetTempDataProvider(rt::New<Default::TempDataProvider>()); }
};
static const ModuleSteps steps("TempData", Bootstrapper::Execute, ::ZQV::TempData::ClearEverything);

}  // namespace ZQV::Impl::TempData
