#pragma once
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "engine/core/Box.h"
#include "engine/core/Enum.h"
#include "engine/core/OrderedMap.h"
#include "engine/files/Stream.h"
#include "engine/tasks/CancelToken.h"
#include "engine/tasks/Task.h"
#include "engine/tasks/Waits.h"

namespace Kestrum::Brio {
class KSJsonObject;
}

namespace ZQV {

// Regions for settings and progress: small stores of named values, each in a file of its own. What has changed is
// written every ten seconds, when the scene changes and when the app is paused.
//
//   rt::Ref<Save::IRegion> region = Save::GetRegions()->Get("hall", "progress");
//   region->SetValue("level", region->GetValue<int>("level") + 1);
class Save {
 public:
  enum class SavingPolicy : int32_t {
    Cached = 0,     // in the background
    Manual = 1,     // when Save() is called, as always; a pause writes nothing
    Immediate = 2,  // with every change
  };
  RT_NESTED_ENUM(SavingPolicy, Cached, Manual, Immediate)

  class IEncryptionProvider : public rt::Interface {
   public:
    RT_INTERFACE(IEncryptionProvider)
    virtual bool IsEncrypted(const rt::Ref<rt::Stream>& stream) = 0;
    // Both close the stream.
    virtual void Encrypt(const rt::Ref<rt::Stream>& stream, const std::string& data) = 0;
    virtual std::string Decrypt(const rt::Ref<rt::Stream>& stream) = 0;
  };

  class IRegion;

  // A view of a region whose values all have one type. It keeps the region alive.
  //
  //   auto stars = region->GetIntValue();
  //   stars.Set("level 1", stars.Get("level 1") + 1);
  template <class T>
  class IRegionPropertyOf {
   public:
    using Reader = std::function<T(const IRegion&, const std::string& key)>;
    IRegionPropertyOf(rt::Ref<IRegion> region, Reader read) : _rgs(std::move(region)), _read(std::move(read)) {}
    T Get(const std::string& key) const { return _read(*_rgs, key); }
    void Set(const std::string& key, const T& value) const;

   private:
    rt::Ref<IRegion> _rgs;
    Reader _read;
  };
  // The view for a type that is known only when the program runs.
  using IRegionProperty = IRegionPropertyOf<rt::Box>;

  class IRegion : public rt::Interface {
   public:
    RT_INTERFACE(IRegion)
    virtual bool GetEncrypt() const = 0;
    virtual void SetEncrypt(bool value) = 0;
    // Returns the provider that this region uses in place of the one that all regions share.
    virtual const rt::Ref<IEncryptionProvider>& GetCustomEncryptionProvider() const = 0;
    virtual void SetCustomEncryptionProvider(rt::Ref<IEncryptionProvider> value) = 0;

    virtual std::vector<std::string> GetKeys() const = 0;
    virtual bool Has(const std::string& key) const = 0;
    virtual void Delete(const std::string& key) = 0;
    // The value as it is stored; none without one.
    virtual rt::Ref<::Kestrum::Brio::KSJsonObject> Get(const std::string& key) const = 0;

    // T is any described type: a number, a text, std::vector<uint8_t>, a list, a map, a record. Without a value it is
    // T's default, so std::optional<std::string> tells an empty text from none. What does not convert throws.
    template <class T>
    T GetValue(const std::string& key) const {
      T result{};
      rt::Box value = GetValue(key, rt::TypeOf<T>());
      if (!value.IsEmpty()) rt::TypeOf<T>().Assign(&result, value);
      return result;
    }
    virtual rt::Box GetValue(const std::string& key, const rt::Type& type) const = 0;
    virtual void SetValue(const std::string& key, const rt::Box& value) = 0;

    // These return the key's value as a list or a map of T, or nothing when the value is of another kind.
    template <class T>
    std::optional<std::vector<T>> TListValue(const std::string& key) const {
      return IsList(key) ? std::optional(GetValue<std::vector<T>>(key)) : std::nullopt;
    }
    template <class T>
    std::optional<rt::OrderedMap<std::string, T>> TDictValue(const std::string& key) const {
      return IsDictionary(key) ? std::optional(GetValue<rt::OrderedMap<std::string, T>>(key)) : std::nullopt;
    }
    virtual std::optional<std::vector<rt::Box>> TListValue(const std::string& key, const rt::Type& type) const = 0;
    virtual std::optional<rt::OrderedMap<std::string, rt::Box>> TDictValue(const std::string& key,
                                                                           const rt::Type& type) const = 0;

    // These views read like the members above, and write with SetValue.
    template <class T>
    IRegionPropertyOf<T> TValue() {
      return {this, [](const IRegion& region, const std::string& key) { return region.GetValue<T>(key); }};
    }
    template <class T>
    IRegionPropertyOf<std::optional<std::vector<T>>> TListValue() {
      return {this, [](const IRegion& region, const std::string& key) { return region.TListValue<T>(key); }};
    }
    template <class T>
    IRegionPropertyOf<std::optional<rt::OrderedMap<std::string, T>>> TDictValue() {
      return {this, [](const IRegion& region, const std::string& key) { return region.TDictValue<T>(key); }};
    }
    IRegionProperty TValue(const rt::Type& type);
    IRegionPropertyOf<std::optional<std::vector<rt::Box>>> TListValue(const rt::Type& type);
    IRegionPropertyOf<std::optional<rt::OrderedMap<std::string, rt::Box>>> TDictValue(const rt::Type& type);
    IRegionPropertyOf<std::optional<std::string>> GetStringValue();
    IRegionPropertyOf<int32_t> GetIntValue();
    IRegionPropertyOf<int64_t> GetLongValue();
    IRegionPropertyOf<float> GetFloatValue();
    IRegionPropertyOf<double> GetDoubleValue();
    IRegionPropertyOf<bool> GetBoolValue();
    IRegionPropertyOf<std::optional<std::vector<uint8_t>>> GetBytesValue();
    // These three throw a NotSupportedException that names the view to use in their place.
    IRegionProperty GetDictValue();
    IRegionProperty GetListValue();
    IRegionProperty GetObjectValue();

    // Writes it and takes it from the open ones: the next access reads its file again.
    virtual void Dispose() = 0;

   protected:
    virtual bool IsList(const std::string& key) const = 0;
    virtual bool IsDictionary(const std::string& key) const = 0;
  };

  // The regions by app id and name. Those without an app id are regions of their own. There is one object for each
  // while it is open, empty when there is no file. Names and ids must be able to name a file.
  class IRegionCollection : public rt::Interface {
   public:
    RT_INTERFACE(IRegionCollection)
    virtual rt::Ref<IRegion> Get(const std::string& regionName) = 0;
    virtual rt::Ref<IRegion> Get(const std::string& appId, const std::string& regionName) = 0;
    // Returns the names of all files in the save folder and below, each without its last extension.
    virtual std::vector<std::string> GetRegionNames() = 0;
    virtual bool Has(const std::string& regionName) = 0;
    virtual bool Has(const std::string& appId, const std::string& regionName) = 0;
  };

  class IRegionProvider : public virtual IRegionCollection {
   public:
    RT_INTERFACE(IRegionProvider)
    virtual ::ZQV::Save::SavingPolicy GetSavingPolicy() const = 0;
    virtual void SetSavingPolicy(::ZQV::Save::SavingPolicy value) = 0;
    // Read a region's file on a worker thread, ahead of its first use. The second form is for routines to yield.
    virtual rt::Task<> WarmRegionAsync(std::string regionName) = 0;
    virtual rt::Task<> WarmRegionAsync(std::string appId, std::string regionName) = 0;
    virtual rt::Ref<rt::CustomWait> WarmRegionCoroutine(const std::string& regionName) = 0;
    virtual rt::Ref<rt::CustomWait> WarmRegionCoroutine(const std::string& appId, const std::string& regionName) = 0;
    rt::Ref<IRegion> GetRegion(const std::string& regionName) { return Get(regionName); }
    rt::Ref<IRegion> GetRegion(const std::string& appId, const std::string& regionName) {
      return Get(appId, regionName);
    }
    // The region is written with this encryption, unless it is open already and could be read without it.
    virtual rt::Ref<IRegion> GetEncrpytedRegion(const std::string& regionName,
                                                const rt::Ref<IEncryptionProvider>& provider) = 0;
    virtual rt::Ref<IRegion> GetEncrpytedRegion(const std::string& appId, const std::string& regionName,
                                                const rt::Ref<IEncryptionProvider>& provider) = 0;
    // Files alone: open regions keep their values. That of an app takes the app-less region of the name with it.
    virtual void DeleteRegion(const std::string& regionName) = 0;
    virtual void DeleteRegion(const std::string& appId, const std::string& regionName) = 0;
    virtual void DeleteAll() = 0;
    // Writes what has changed.
    virtual void Save() = 0;
    // No provider supports it: it throws a NotSupportedException. Callers use Save().
    virtual rt::Task<> SaveAsync(rt::CancelToken cancellationToken = {});
    // Open regions then hold what is saved for that child; a child without any saves takes over their values.
    virtual void SwitchBabyID(const std::string& babyID) = 0;
  };

  // These return the parts of the save service, or null when the service cannot start.
  static rt::Ref<IRegionProvider> GetProvider();
  static rt::Ref<IRegionCollection> GetRegions();
  static rt::Ref<IEncryptionProvider> GetEncryptionProvider();

  static void SetRegionProvider(rt::Ref<IRegionProvider> provider);
  static void SetEncryptionProvider(rt::Ref<IEncryptionProvider> encryptionProvider);
  static void TrySetRegionProvider(rt::Ref<IRegionProvider> provider);
  static void TrySetEncryptionProvider(rt::Ref<IEncryptionProvider> encryptionProvider);
  static bool CheckInit();
  static void ClearEverything();
};

template <class T>
void Save::IRegionPropertyOf<T>::Set(const std::string& key, const T& value) const {
  _rgs->SetValue(key, value);
}

}  // namespace ZQV
