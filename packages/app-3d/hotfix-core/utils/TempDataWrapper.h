/*
 * Gives a game its own corner of the shared TempData by putting a prefix before each key. The
 * typed setters and getters, Has and Remove add it on the way in, so callers use plain keys. The
 * wrapper stores no values itself: two wrappers made with the same prefix see the same data.
 */
#pragma once
#include "services/zqv/temp-data/TempData.h"

namespace Hotfix::Core {

// One game's part of the app's temporary data. See ZQV::TempData for what the calls do.
class TempDataWrapper : public rt::Object {
  RT_OBJECT(TempDataWrapper)
  using TempData = ZQV::TempData;
  using KSJsonObject = TempData::KSJsonObject;

 public:
  // The "+" closes the prefix. With "12" the key "score" becomes "12+score", which the Clear() of
  // a wrapper for "1" leaves alone, since it does not start with "1+".
  explicit TempDataWrapper(const std::string& prefix) : _prefix(prefix + "+") {}

  void SetInt(const std::string& key, int32_t val, bool oneTimeUse = false) {
    TempData::SetInt(_prefix + key, val, oneTimeUse);
  }
  void SetFloat(const std::string& key, float val, bool oneTimeUse = false) {
    TempData::SetFloat(_prefix + key, val, oneTimeUse);
  }
  void SetBool(const std::string& key, bool val, bool oneTimeUse = false) {
    TempData::SetBool(_prefix + key, val, oneTimeUse);
  }
  void SetString(const std::string& key, std::optional<std::string> val, bool oneTimeUse = false) {
    TempData::SetString(_prefix + key, std::move(val), oneTimeUse);
  }
  void SetJson(const std::string& key, const rt::Box& obj, bool oneTimeUse = false) {
    TempData::SetJson(_prefix + key, obj, oneTimeUse);
  }

  int32_t GetInt(const std::string& key, int32_t defaultValue = 0) {
    return TempData::GetInt(_prefix + key, defaultValue);
  }
  float GetFloat(const std::string& key, float defaultValue = 0) {
    return TempData::GetFloat(_prefix + key, defaultValue);
  }
  bool GetBool(const std::string& key, bool defaultValue = false) {
    return TempData::GetBool(_prefix + key, defaultValue);
  }
  // The default is an empty string, not an empty optional; pass std::nullopt to tell a missing key
  // from an empty text.
  std::optional<std::string> GetString(const std::string& key, std::optional<std::string> defaultValue = "") {
    return TempData::GetString(_prefix + key, std::move(defaultValue));
  }
  rt::Ref<KSJsonObject> GetJson(const std::string& key, rt::Ref<KSJsonObject> defaultValue = nullptr) {
    return TempData::GetJson(_prefix + key, std::move(defaultValue));
  }

  bool Has(const std::string& key) { return TempData::Has(_prefix + key); }
  void Remove(const std::string& key) { TempData::Remove(_prefix + key); }
  void Clear();
  // Sees the keys of all games, with their prefixes.
  void Clear(const rt::Delegate<bool(const std::string&)>& predicate) { TempData::Clear(predicate); }

 private:
  const std::string _prefix;
};

}  // namespace Hotfix::Core
