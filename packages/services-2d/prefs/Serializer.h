#pragma once
#include <mutex>

#include "engine/core/Box.h"

namespace Kestrum::Prefs {

// Turns values of some types into texts and back. The serializer asks those with a higher priority first.
class TypeEncoder : public rt::Object {
  RT_OBJECT(TypeEncoder)
  explicit TypeEncoder(int priority) : priority(priority) {}
  int GetPriority() const { return priority; }
  void SetPriority(int value) { priority = value; }
  virtual bool IsSupport(const rt::Type& type) = 0;
  virtual std::string Encode(const rt::Box& value) = 0;
  virtual rt::Box Decode(const rt::Type& type, const std::string& input) = 0;

 private:
  int priority;
};
using ITypeEncoder = TypeEncoder;

// Takes the result of the first encoder that supports the type and does not throw; without one it throws
// NotSupportedException. It begins with the three encoders below, and is usable on any thread.
class DefaultSerializer : public rt::Object {
  RT_OBJECT(DefaultSerializer)
  DefaultSerializer();
  void AddTypeEncoder(const rt::Ref<ITypeEncoder>& encoder);
  void RemoveTypeEncoder(const rt::Ref<ITypeEncoder>& encoder);
  rt::Box Deserialize(const std::string& input, const rt::Type& type);
  std::string Serialize(const rt::Box& value);

 private:
  // Returns true once `use` has succeeded with an encoder of the type.
  template <class F>
  bool TryEncoders(const rt::Type& type, F use);

  std::recursive_mutex _lock;  // an encoder may ask the serializer for the parts of its value
  std::vector<rt::Ref<ITypeEncoder>> encoders;
};
using ISerializer = DefaultSerializer;

// Truth values, characters, numbers, date-times and texts in a form that reads back the same in every language, and
// enumerations by their names.
class PrimitiveTypeEncoder : public TypeEncoder {
  RT_OBJECT(PrimitiveTypeEncoder)
  PrimitiveTypeEncoder() : TypeEncoder(1000) {}
  bool IsSupport(const rt::Type& type) override;
  std::string Encode(const rt::Box& value) override;
  rt::Box Decode(const rt::Type& type, const std::string& input) override;
};

// Versions as "1.2.3". The empty text is none.
class VersionTypeEncoder : public TypeEncoder {
  RT_OBJECT(VersionTypeEncoder)
  VersionTypeEncoder() : TypeEncoder(999) {}
  bool IsSupport(const rt::Type& type) override;
  std::string Encode(const rt::Box& value) override;
  rt::Box Decode(const rt::Type& type, const std::string& input) override;
};

// Records and objects as the JSON of their public fields; no lists and no maps.
class JsonTypeEncoder : public TypeEncoder {
  RT_OBJECT(JsonTypeEncoder)
  JsonTypeEncoder() : TypeEncoder(-1000) {}
  bool IsSupport(const rt::Type& type) override;
  std::string Encode(const rt::Box& value) override;
  rt::Box Decode(const rt::Type& type, const std::string& input) override;
};

}  // namespace Kestrum::Prefs
