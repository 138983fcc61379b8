#pragma once
#include <optional>

#include "engine/core/Delegate.h"
#include "foundation/ksjson/KSJsonObject.h"

namespace ZQV {

// Values that one part of the app leaves for another until the app ends; one that is for one-time use is gone after it
// was read. A value read as another type than it was set as gives the default.
class TempData {
 public:
  using KSJsonObject = ::Kestrum::Brio::KSJsonObject;

  class ITempDataProvider : public rt::Interface {
   public:
    RT_INTERFACE(ITempDataProvider)
    virtual void SetInt(const std::string& key, int32_t val, bool oneTimeUse) = 0;
    virtual void SetFloat(const std::string& key, float val, bool oneTimeUse) = 0;
    virtual void SetBool(const std::string& key, bool val, bool oneTimeUse) = 0;
    virtual void SetString(const std::string& key, std::optional<std::string> val, bool oneTimeUse) = 0;
    virtual void SetJson(const std::string& key, const rt::Box& obj, bool oneTimeUse) = 0;
    virtual int32_t GetInt(const std::string& key, int32_t defaultValue) = 0;
    virtual float GetFloat(const std::string& key, float defaultValue) = 0;
    virtual bool GetBool(const std::string& key, bool defaultValue) = 0;
    virtual std::optional<std::string> GetString(const std::string& key, std::optional<std::string> defaultValue) = 0;
    virtual rt::Ref<KSJsonObject> GetJson(const std::string& key, rt::Ref<KSJsonObject> defaultValue) = 0;
    virtual bool Has(const std::string& key) = 0;
    virtual void Remove(const std::string& key) = 0;
    virtual void Clear() = 0;
    virtual void Clear(const rt::Delegate<bool(const std::string&)>& predicate) = 0;
  };

  static void SetInt(const std::string& key, int32_t val, bool oneTimeUse = false);
  static void SetFloat(const std::string& key, float val, bool oneTimeUse = false);
  static void SetBool(const std::string& key, bool val, bool oneTimeUse = false);
  static void SetString(const std::string& key, std::optional<std::string> val, bool oneTimeUse = false);
  // Any described value. What is kept shares nothing with it.
  static void SetJson(const std::string& key, const rt::Box& obj, bool oneTimeUse = false);

  static int32_t GetInt(const std::string& key, int32_t defaultValue = 0);
  static float GetFloat(const std::string& key, float defaultValue = 0);
  static bool GetBool(const std::string& key, bool defaultValue = false);
  static std::optional<std::string> GetString(const std::string& key, std::optional<std::string> defaultValue = "");
  static rt::Ref<KSJsonObject> GetJson(const std::string& key, rt::Ref<KSJsonObject> defaultValue = nullptr);

  static bool Has(const std::string& key);
  static void Remove(const std::string& key);
  static void Clear();
  // Removes the entries for whose key the predicate returns true.
  static void Clear(const rt::Delegate<bool(const std::string&)>& predicate);

  static void SetInstance(rt::Ref<ITempDataProvider> provider);
  static void TrySetTempDataProvider(rt::Ref<ITempDataProvider> provider);
  static bool CheckInit();
  static void ClearEverything();
};

}  // namespace ZQV
