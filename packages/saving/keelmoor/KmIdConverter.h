#pragma once
#include <string>
#include <string_view>

#include "engine/core/Type.h"

namespace Keelmoor {

// Writes '.' and '/', which would lead to another record's path, as "%2E" and "%2F". A '%' becomes "%25" only where it
// could be taken for one of these three.
std::string EscapeKmId(std::string_view text);
std::string UnescapeKmId(std::string_view id);

// Turns the keys of a dictionary into the ids of its items, and back.
template <class T>
class IKmIdConverter : public rt::Object {
  RT_LOCAL_OBJECT(IKmIdConverter)
  virtual std::string ConvertTo(const T& value) const = 0;
  virtual T ConvertFrom(std::string_view str) const = 0;
  // The same, with the text made safe as a segment of a save path. Dictionaries and their readers use these.
  std::string IdOf(const T& key) const { return EscapeKmId(ConvertTo(key)); }
  T KeyOf(std::string_view id) const { return ConvertFrom(UnescapeKmId(id)); }
};

// The converter of each exact key type; those of texts and of int are built in. Any thread may use it.
class KmIdConverter {
 public:
  // Replaces an earlier one.
  template <class T>
  static void RegisterConverter(rt::Ref<IKmIdConverter<T>> converter) {
    Set(rt::TypeOf<T>(), std::move(converter));
  }
  template <class T>
  static void UnregisterConverter() {
    Set(rt::TypeOf<T>(), nullptr);
  }
  template <class T>
  static rt::Ref<IKmIdConverter<T>> GetConverter() {
    return static_cast<IKmIdConverter<T>*>(Get(rt::TypeOf<T>()).Get());
  }
  // NotSupportedException for a type without a converter.
  template <class T>
  static rt::Ref<IKmIdConverter<T>> Require() {
    auto converter = GetConverter<T>();
    if (!converter) ThrowUnsupportedKey(rt::TypeOf<T>());
    return converter;
  }

 private:
  static void Set(const rt::Type& key, rt::Ref<rt::Object> converter);
  static rt::Ref<rt::Object> Get(const rt::Type& key);
  [[noreturn]] static void ThrowUnsupportedKey(const rt::Type& key);
};

}  // namespace Keelmoor
