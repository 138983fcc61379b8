/*
 * Declares the in-memory store behind the temporary-value facade. Values sit in boxes that know
 * their type, so an int read as a float yields the default instead of a conversion. A read can
 * change the store, since it goes through Take and may use up the entry, while Has leaves it in
 * place.
 */
#pragma once
#include "services/zqv/temp-data/TempData.h"

namespace ZQV::Impl::TempData::Default {

class TempDataProvider : public rt::Object, public ::ZQV::TempData::ITempDataProvider {
  using KSJsonObject = ::Kestrum::Brio::KSJsonObject;

  RT_OBJECT(TempDataProvider)
  void SetInt(const std::string& key, int32_t val, bool oneTimeUse) override { Set(key, val, oneTimeUse); }
  void SetFloat(const std::string& key, float val, bool oneTimeUse) override { Set(key, val, oneTimeUse); }
  void SetBool(const std::string& key, bool val, bool oneTimeUse) override { Set(key, val, oneTimeUse); }
  void SetString(const std::string& key, std::optional<std::string> val, bool oneTimeUse) override;
  void SetJson(const std::string& key, const rt::Box& obj, bool oneTimeUse) override;

  // Take runs before the type is compared, so a read as the wrong type uses up a one-time value
  // too.
  int32_t GetInt(const std::string& key, int32_t defaultValue) override { return Take(key).GetOr(defaultValue); }
  float GetFloat(const std::string& key, float defaultValue) override { return Take(key).GetOr(defaultValue); }
  bool GetBool(const std::string& key, bool defaultValue) override { return Take(key).GetOr(defaultValue); }
  std::optional<std::string> GetString(const std::string& key, std::optional<std::string> defaultValue) override;
  rt::Ref<KSJsonObject> GetJson(const std::string& key, rt::Ref<KSJsonObject> defaultValue) override;

  bool Has(const std::string& key) override { return _tempData.contains(key); }
  void Remove(const std::string& key) override { _tempData.erase(key); }
  void Clear() override { _tempData.clear(); }
  void Clear(const rt::Delegate<bool(const std::string&)>& predicate) override;

 private:
  struct DataInfo {
    bool oneTimeUse = false;
    // Empty for a string set as null, so an entry can exist without a value.
    rt::Box val;
  };
  void Set(const std::string& key, rt::Box val, bool oneTimeUse);
  // The value under the key, which is then gone if it is for one-time use. An empty box holds none, and `found` tells
  // whether it was there.
  rt::Box Take(const std::string& key, bool* found = nullptr);

  rt::OrderedMap<std::string, DataInfo> _tempData;
};

}  // namespace ZQV::Impl::TempData::Default
