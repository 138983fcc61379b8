#pragma once
#include "saving/stowbin-hybrid/scene-objects/SerializeContext.h"

// The older way to keep binary fields, which games may still use: fields go by position instead of by name, and the
// references of all of them are numbered in one row. Main thread only.
namespace Stowbin::SceneObjectFormatting {

struct ObjectRefCounted {
  RT_RECORD(ObjectRefCounted)
  rt::Ref<rt::EngineObject> target;
  // How often the latest writing met it. It is not saved.
  uint16_t count = 0;
};

struct SerializedFieldEntry {
  RT_RECORD(SerializedFieldEntry)
  std::vector<uint8_t> mpBytes;
};

// An authored field of the owner.
class DeprecatedSerializeContextData : public rt::Object {
  RT_OBJECT(DeprecatedSerializeContextData)
  std::vector<ObjectRefCounted> objectRefs;
  // Holds for each reference, in the order of writing, the object's position in objectRefs, or -1.
  std::vector<int32_t> fieldObjMappings;
  std::vector<SerializedFieldEntry> props;
};

class DeprecatedSerializeServiceProvider : public ServiceProvider {
  RT_LOCAL_OBJECT(DeprecatedSerializeServiceProvider, ServiceProvider)

  // Returns the context data when asked for its class, else none.
  rt::Ref<rt::Object> GetService(const rt::Type& type) const override;
  bool KeepsReferences() const override { return bool(ContextData); }
  void PutNextReference(const rt::Ref<rt::EngineObject>& object) override;
  // InvalidCastException for an object of another class.
  rt::Ref<rt::EngineObject> TakeNextReference(bool present, const rt::Type& type) override;

  rt::Ref<DeprecatedSerializeContextData> ContextData;
  // How many references have been written or read.
  int32_t fieldIndex = 0;
};

template <class T>
using DeprecatedSerializeAction = rt::Action<T&, const rt::Ref<DeprecatedSerializeContextData>&, SerializerOptions&>;
template <class T>
using DeprecatedDeserializeAction = DeprecatedSerializeAction<T>;

class DeprecatedSerializationCore {
 public:
  using Data = rt::Ref<DeprecatedSerializeContextData>;

  // Makes the data where it is absent. Objects that the action no longer refers to are dropped from it afterwards.
  template <class T>
  static void BeforeSerialize(T& root, Data& data,
                              const std::type_identity_t<DeprecatedSerializeAction<T>>& onSerialize) {
    Prepare(data);
    Data kept = data;
    Run(root, kept, onSerialize);
    Tidy(*kept);
  }
  template <class T>
  static void AfterDeserialize(T& root, Data data,
                               const std::type_identity_t<DeprecatedDeserializeAction<T>>& onDeserialize) {
    if (data) Run(root, data, onDeserialize);
  }

  // A field that cannot be written or read is logged and passed over; one for which nothing is stored keeps its value.
  template <class T>
  static void SerializeField(const Data& data, const T& obj, int index, SerializerOptions& options) {
    WriteField(data, FieldValue::Of(obj), index, options);
  }
  template <class T>
  static void DeserializeField(T& field, const Data& data, int index, SerializerOptions& options) {
    ReadField(data, FieldValue::Of(field), index, options);
  }

  // Counts one use of the object and gives its position; -1 for none or a destroyed one.
  static void SerializeObject(const Data& data, const rt::Ref<rt::EngineObject>& objRef, int& outIndex);
  // Counts a use too, and leaves `objRef` alone where the data has no such position. InvalidCastException for an object
  // of another class.
  template <class T>
  static void DeserializeObject(const Data& data, rt::Ref<T>& objRef, int fromIndex) {
    ReadObject(data, FieldValue::Of(objRef), fromIndex);
  }

 private:
  template <class T>
  static void Run(T& root, const Data& data, const DeprecatedSerializeAction<T>& action) {
    if (action) WithOptions(data, [&](SerializerOptions& options) { action(root, data, options); });
  }
  static void WithOptions(const Data& data, const rt::Action<SerializerOptions&>& use);
  static void Prepare(Data& data);
  static void Tidy(DeprecatedSerializeContextData& data);
  static void WriteField(const Data& data, FieldValue field, int index, SerializerOptions& options);
  static void ReadField(const Data& data, FieldValue field, int index, SerializerOptions& options);
  static void ReadObject(const Data& data, FieldValue reference, int index);
};

}  // namespace Stowbin::SceneObjectFormatting
