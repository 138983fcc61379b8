#pragma once
#include <optional>
#include <string>
#include <vector>

#include "engine/core/Delegate.h"
#include "engine/scene/content/Authored.h"
#include "saving/stowbin-hybrid/StowbinSerializer.h"

// Fields of engine objects that only the binary serializer can write. The owner has a context as an authored field and
// passes its save callbacks on to it. The context keeps each field's bytes, and beside them the engine objects that the
// field refers to, as references that the engine saves and copies like any others. Main thread only.
//
//   void Stove::BeforeSave() {
//     _context->BeforeSerialize(*this, [](SerializeContextBase& context, Stove& stove, SerializerOptions& options) {
//       context.SerializeField(stove.recipes, "recipes", options);
//     });
//   }
namespace Stowbin::SceneObjectFormatting {

class SerializeContextBase;

template <class T>
using SerializeAction = rt::Action<SerializeContextBase&, T&, SerializerOptions&>;
template <class T>
using DeserializeAction = SerializeAction<T>;

// A variable of any described type.
struct FieldValue {
  const rt::Type& type;
  void* address;

  template <class T>
  static FieldValue Of(const T& variable) {
    return {rt::TypeOf<T>(), const_cast<T*>(&variable)};
  }
};

struct PropObjRefData {
  RT_RECORD(PropObjRefData)
  std::string propName;
  // Holds for each reference of the property, in the order of writing, the object's position in the context, or -1.
  std::vector<int32_t> refDataList;
};

class SerializeContextBase : public rt::Object, public rt::ISaveCallbacks {
  RT_OBJECT(SerializeContextBase)

  virtual void SetSerializedData(const std::string& propName, std::vector<uint8_t> bytes) = 0;
  // Returns the bytes stored for the property, or an empty span when there are none. The bytes stay good until the
  // context is changed.
  virtual std::span<const uint8_t> GetSerializedData(const std::string& propName) const = 0;

  // Both do nothing without an action, and pass on what it throws. The first starts by forgetting all references.
  template <class T>
  void BeforeSerialize(T& root, const std::type_identity_t<SerializeAction<T>>& onSerialize) {
    if (onSerialize) WriteFields(root, [&](SerializerOptions& options) { onSerialize(*this, root, options); });
  }
  template <class T>
  void AfterDeserialize(T& root, const std::type_identity_t<DeserializeAction<T>>& onDeserialize) {
    if (onDeserialize) ReadFields(root, [&](SerializerOptions& options) { onDeserialize(*this, root, options); });
  }

  // For those actions, with the options that they were given. A field that cannot be written or read is logged and
  // passed over; one for which nothing is stored keeps its value.
  template <class T>
  void SerializeField(const T& obj, const std::string& propName, SerializerOptions& options) {
    WriteField(FieldValue::Of(obj), propName, options);
  }
  template <class T>
  void DeserializeField(T& prop, const std::string& propName, SerializerOptions& options) {
    ReadField(FieldValue::Of(prop), propName, options);
  }

  // Returns the object's position among those referred to, adding it the first time; -1 for none or a destroyed one.
  int SetObjectRef(const rt::Ref<rt::EngineObject>& object);
  void SetObjectRefMapping(const std::string& propName, int refIndex, const rt::Ref<rt::EngineObject>& object);
  // Returns the object of the property's n-th reference, or none. One of another class is logged and not returned.
  rt::Ref<rt::EngineObject> GetObjectRefMapping(const std::string& propName, int refIndex, const rt::Type& type) const;
  template <class T>
  rt::Ref<T> GetObjectRefMapping(const std::string& propName, int refIndex) const {
    return rt::Cast<T>(GetObjectRefMapping(propName, refIndex, T::StaticType()));
  }
  const std::vector<rt::Ref<rt::EngineObject>>& GetObjectRefs() const { return _objectRefs; }
  const std::vector<PropObjRefData>& GetObjectRefMappings() const { return _objectRefMappings; }

  void BeforeSave() override {}
  void AfterLoad() override { _isFilled = true; }

 protected:
  using FieldsAction = rt::Action<SerializerOptions&>;
  virtual void WriteFields(rt::Object& root, const FieldsAction& fields);
  virtual void ReadFields(rt::Object& root, const FieldsAction& fields);

  virtual void OnBeforeSerializing(rt::Object& /*root*/) {}
  virtual void OnBeforeSerialized(rt::Object& /*root*/) {}
  virtual void OnAfterDeserializing(rt::Object& /*root*/) {}
  virtual void OnAfterDeserialized(rt::Object& /*root*/) {}
  virtual void OnSerializingField(FieldValue, const std::string& /*propName*/, SerializerOptions&) {}
  virtual void OnSerializedField(FieldValue, const std::string& /*propName*/, SerializerOptions&) {}
  virtual void OnDeserializingField(FieldValue, const std::string& /*propName*/, SerializerOptions&) {}
  virtual void OnDeserializedField(FieldValue, const std::string& /*propName*/, SerializerOptions&) {}

 private:
  void WriteField(FieldValue field, const std::string& propName, SerializerOptions& options);
  void ReadField(FieldValue field, const std::string& propName, SerializerOptions& options);

  std::vector<rt::Ref<rt::EngineObject>> _objectRefs;
  std::vector<PropObjRefData> _objectRefMappings;
  // It was written, or loaded by the engine. Until then no field is read.
  bool _isFilled = false;
};

// Keeps the bytes itself, so that they are saved with the owner.
class SelfSerializeContext : public SerializeContextBase {
  RT_OBJECT(SelfSerializeContext)
  struct SerializedData {
    RT_RECORD(SerializedData)
    std::string propName;
    std::vector<uint8_t> data;
  };

  void SetSerializedData(const std::string& propName, std::vector<uint8_t> bytes) override;
  std::span<const uint8_t> GetSerializedData(const std::string& propName) const override;

  std::vector<SerializedData> serializedData;
};

// Tells the serializer which context and which of its properties the references belong to.
class SerializeServiceProvider : public ServiceProvider {
  RT_LOCAL_OBJECT(SerializeServiceProvider, ServiceProvider)

  const std::string& GetPropName() const { return _propName; }
  // Another name than before starts the count of references again.
  void SetPropName(const std::string& name);

  // Returns the context when asked for SerializerOptions; NotSupportedException for any other type.
  rt::Ref<rt::Object> GetService(const rt::Type& type) const override;
  bool KeepsReferences() const override { return Context && !_propName.empty(); }
  void PutNextReference(const rt::Ref<rt::EngineObject>& object) override;
  rt::Ref<rt::EngineObject> TakeNextReference(bool present, const rt::Type& type) override;

  // How many references of the property have been written or read.
  int32_t ObjectRefIndex = 0;
  rt::Ref<SerializeContextBase> Context;

 private:
  std::string _propName;
};

}  // namespace Stowbin::SceneObjectFormatting
