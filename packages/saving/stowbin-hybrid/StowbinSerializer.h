#pragma once
#include <cstdint>
#include <span>
#include <vector>

#include "engine/core/EngineObject.h"
#include "engine/core/Exception.h"
#include "engine/core/Type.h"

// Turns values into the bytes that saves and data packs hold, and back. Marks.h tells what has a binary form. Any
// thread may call it, and several at once.
//
//   std::vector<uint8_t> bytes = StowbinSerializer::Serialize(conf);
//   auto copy = StowbinSerializer::Deserialize<rt::Ref<SlotConf>>(bytes);
namespace Stowbin {

using rt::Exception;

// The data is damaged, or a value has no binary form.
RT_EXCEPTION(StowbinSerializationException, Exception);
// The data has a union member that is not registered: it is damaged, or the game that adds the member is not loaded.
class UnknownMemberException : public StowbinSerializationException {
 public:
  using StowbinSerializationException::StowbinSerializationException;
};

// Keeps the engine objects that a value refers to; the bytes only say whether there is one.
class ServiceProvider : public rt::Object {
  RT_LOCAL_OBJECT(ServiceProvider)
  virtual rt::Ref<rt::Object> GetService(const rt::Type& type) const = 0;
  // While it is false, a reference takes no bytes and is left alone by the reader.
  virtual bool KeepsReferences() const = 0;
  virtual void PutNextReference(const rt::Ref<rt::EngineObject>& object) = 0;
  // Returns an object of that class or none; always none where the bytes say that there was none.
  virtual rt::Ref<rt::EngineObject> TakeNextReference(bool present, const rt::Type& type) = 0;
};

// How texts are written. Readers take both.
enum class StringEncoding { Utf8, Utf16 };

class SerializerOptions : public rt::Object {
  RT_LOCAL_OBJECT(SerializerOptions)
  StringEncoding stringEncoding = StringEncoding::Utf8;
  rt::Ref<ServiceProvider> serviceProvider;
};

// A value is written in the form of its declared type, with nothing around it. Where that type is given as an
// rt::Type, it is the one of the variable: TypeOf<Ref<SlotConf>>() for a Ref<SlotConf>.
class StowbinSerializer {
 public:
  // Appends to `bytes`, which a failure leaves as they were. Nothing is allocated while they have room.
  static void Serialize(const rt::Type& type, const void* value, std::vector<uint8_t>& bytes,
                        const SerializerOptions* options = nullptr);
  // Reads into the variable and returns how many bytes that took. A record that it holds is filled in place and keeps
  // the members that the data lacks; in a new one they are zero, whatever its constructor set. After a failure a
  // record's own members are as before, but the collections and records below it keep what they have received.
  static size_t Deserialize(const rt::Type& type, std::span<const uint8_t> bytes, void* value,
                            const SerializerOptions* options = nullptr);

  // The same for a record or a union value whose declared class or interface is known only at run time.
  static void SerializeObject(const rt::Type& declared, rt::Object* object, std::vector<uint8_t>& bytes,
                              const SerializerOptions* options = nullptr);
  static rt::Ref<rt::Object> DeserializeObject(const rt::Type& declared, std::span<const uint8_t> bytes,
                                               rt::Ref<rt::Object> existing = nullptr,
                                               const SerializerOptions* options = nullptr);

  template <class T>
  static std::vector<uint8_t> Serialize(const T& value, const SerializerOptions* options = nullptr) {
    std::vector<uint8_t> bytes;
    Serialize(rt::TypeOf<T>(), &value, bytes, options);
    return bytes;
  }
  template <class T>
  static size_t Deserialize(std::span<const uint8_t> bytes, T& value, const SerializerOptions* options = nullptr) {
    return Deserialize(rt::TypeOf<T>(), bytes, &value, options);
  }
  template <class T>
  static T Deserialize(std::span<const uint8_t> bytes) {
    T value{};
    Deserialize(bytes, value);
    return value;
  }
};

}  // namespace Stowbin
