#pragma once
#include "foundation/ksjson/KSJsonObject.h"

namespace Kestrum::Brio {

// The system's JSON.
//
//   std::string text = KSJson::Serialize(record);
//   auto record = KSJson::Deserialize<Record>(text);
//   auto reply = KSJson::Deserialize(text);             a value of any shape
//
// Options may be left out. What is no JSON raises a KSJsonDeserializeException; an empty or blank text gives none. The
// SafeMode forms write errors to the engine's log and give none instead.
class KSJson {
 public:
  static rt::Ref<KSJsonObject> Deserialize(std::string_view json, const rt::Ref<KSJsonOptions>& options = nullptr);
  static rt::Ref<KSJsonObject> DeserializeSafeMode(std::string_view json,
                                                   const rt::Ref<KSJsonOptions>& options = nullptr);
  // Values that do not convert are logged and give T's default.
  template <class T>
  static T Deserialize(std::string_view json, const rt::Ref<KSJsonOptions>& options = nullptr) {
    rt::Ref<KSJsonObject> value = Deserialize(json, options);
    return value ? value->template To<T>() : T{};
  }
  // In plain values: OrderedMap<std::string, Box>, std::vector<Box>, std::string, int64_t, double, bool.
  static rt::Box DeserializeWithoutWrapper(std::string_view json, const rt::Ref<KSJsonOptions>& options = nullptr);
  static rt::Box DeserializeWithoutWrapperSafeMode(std::string_view json,
                                                   const rt::Ref<KSJsonOptions>& options = nullptr);

  // Any described value. What cannot be written, such as an object that contains itself, raises a
  // KSJsonSerializeException.
  static std::string Serialize(const rt::Type& type, const void* obj, const rt::Ref<KSJsonOptions>& options);
  template <class T>
  static std::string Serialize(const T& obj, const rt::Ref<KSJsonOptions>& options = nullptr) {
    if constexpr (std::derived_from<T, rt::Object>)
      return Serialize(rt::Ref(const_cast<T*>(&obj)), options);
    else
      return Serialize(rt::TypeOf<T>(), &obj, options);
  }
  static std::string Serialize(const char* text, const rt::Ref<KSJsonOptions>& options = nullptr) {
    return Serialize(std::string(text), options);
  }
  template <class T>
  static std::optional<std::string> SerializeSafeMode(const T& obj, const rt::Ref<KSJsonOptions>& options = nullptr) {
    return LogErrors([&] { return std::optional(Serialize(obj, options)); });
  }

  static void ClearEverything();

 private:
  static void LogCaughtError();
  template <class F>
  static auto LogErrors(F&& call) -> decltype(call()) {
    try {
      return call();
    } catch (...) {
      LogCaughtError();
      return {};
    }
  }
};

}  // namespace Kestrum::Brio
