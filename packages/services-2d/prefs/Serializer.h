#pragma once
#include <mutex>

#include "engine/core/Box.h"

namespace Kestrum::Prefs {

// Turns values of some types into texts and back. The serializer asks those with a higher priority first.
class ITypeEncoder : public rt::Interface {
 public:
  RT_INTERFACE(ITypeEncoder)
  virtual int GetPriority() const = 0;
  virtual void SetPriority(int priority) = 0;
  virtual bool IsSupport(const rt::Type& type) = 0;
  virtual std::string Encode(const rt::Box& value) = 0;
  virtual rt::Box Decode(const rt::Type& type, const std::string& input) = 0;
};

class ISerializer : public rt::Interface {
 public:
  RT_INTERFACE(ISerializer)
  virtual void AddTypeEncoder(const rt::Ref<ITypeEncoder>& encoder) = 0;
  virtual void RemoveTypeEncoder(const rt::Ref<ITypeEncoder>& encoder) = 0;
  virtual rt::Box Deserialize(const std::string& input, const rt::Type& type) = 0;
  virtual std::string Serialize(const rt::Box& value) = 0;
};

// Takes the result of the first encoder that supports the type and does not throw; without one it throws
// NotSupportedException. It begins with the three encoders below, and is usable on any thread.
class DefaultSerializer : public rt::Object, public ISerializer {
  RT_OBJECT(DefaultSerializer)
  DefaultSerializer();
  void AddTypeEncoder(const rt::Ref<ITypeEncoder>& encoder) override;
  void RemoveTypeEncoder(const rt::Ref<ITypeEncoder>& encoder) override;
  rt::Box Deserialize(const std::string& input, const rt::Type& type) override;
  std::string Serialize(const rt::Box& value) override;

 private:
  // Returns true once `use` has succeeded with an encoder of the type.
  template <class F>
  bool TryEncoders(const rt::Type& type, F use);

  std::recursive_mutex _lock;  // an encoder may ask the serializer for the parts of its value
  std::vector<rt::Ref<ITypeEncoder>> encoders;
};

// What encoders share: their priority.
class TypeEncoder : public rt::Object, public ITypeEncoder {
  RT_OBJECT(TypeEncoder)
  explicit TypeEncoder(int priority) : priority(priority) {}
  int GetPriority() const override { return priority; }
  void SetPriority(int value) override { priority = value; }

 private:
  int priority;
};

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
