/*
 * Turns an owner's fields into bytes under property names, and lists the engine objects they refer
 * to once in _objectRefs, with a row of positions for each property. During a field, the provider
 * in the options holds the context and the property name; the serializer hands it each reference,
 * which it files or finds under that name and a running count. A reading therefore needs the same
 * order of references within a field, but the fields themselves may come in another order.
 * Failures in the serializer are logged, while wrong arguments are thrown to the caller.
 */
#include "saving/stowbin-hybrid/scene-objects/SerializeContext.h"

#include <algorithm>

#include "engine/core/Describe.h"
#include "saving/stowbin-hybrid/internal/OptionsPool.h"
#include "saving/stowbin-hybrid/scene-objects/SerializationHelper.h"

namespace Stowbin::SceneObjectFormatting {
namespace {

rt::Ref<SerializeServiceProvider> ProviderFor(const std::string& propName, const SerializerOptions& options) {
  if (propName.empty()) throw rt::ArgumentNullException("propName");
  auto provider = rt::Cast<SerializeServiceProvider>(options.serviceProvider);
  if (!provider) throw rt::NotSupportedException("the options are not those of a serialize context");
  return provider;
}

}  // namespace

void SerializeContextBase::WriteFields(rt::Object& root, const FieldsAction& fields) {
  // Holds the context for the whole run, even if the action makes the owner drop its own
  // reference.
  rt::Ref self(this);
  // Only the references are forgotten; bytes already stored are not touched here.
  _objectRefs.clear();
  _objectRefMappings.clear();
  _isFilled = true;
  OnBeforeSerializing(root);
  Internal::UseOptions(SerializationHelper::RentOptions(self), fields, SerializationHelper::ReturnOptions);
  // Not reached when the action throws, though the options have gone back to the pool by then.
  OnBeforeSerialized(root);
}

void SerializeContextBase::ReadFields(rt::Object& root, const FieldsAction& fields) {
  rt::Ref self(this);
  // Comes before the fields because a library context fetches its bytes in this call. It runs even
  // for a context that was never filled.
  OnAfterDeserializing(root);
  Internal::UseOptions(SerializationHelper::RentOptions(self), fields, SerializationHelper::ReturnOptions);
  OnAfterDeserialized(root);
}

void SerializeContextBase::WriteField(FieldValue field, const std::string& propName, SerializerOptions& options) {
  // The name must be set before the serializer runs, because references are filed under it.
  ProviderFor(propName, options)->SetPropName(propName);
  OnSerializingField(field, propName, options);
  std::vector<uint8_t> bytes;
  try {
    StowbinSerializer::Serialize(field.type, field.address, bytes, &options);
  } catch (...) {
    // The property's earlier bytes stay, and OnSerializedField is not called.
    return rt::LogException(std::current_exception());
  }
  bytes.shrink_to_fit();
  SetSerializedData(propName, std::move(bytes));
  OnSerializedField(field, propName, options);
}

void SerializeContextBase::ReadField(FieldValue field, const std::string& propName, SerializerOptions& options) {
  rt::Ref<SerializeServiceProvider> provider = ProviderFor(propName, options);
  // The arguments are checked even for an unfilled context, but neither the field hooks nor the
  // serializer run.
  if (!_isFilled) return;
  provider->SetPropName(propName);
  OnDeserializingField(field, propName, options);
  std::span<const uint8_t> bytes = GetSerializedData(propName);
  // Unlike in writing, the closing hook follows even after a failure or when there are no bytes.
  if (!bytes.empty()) rt::Guarded([&] { StowbinSerializer::Deserialize(field.type, bytes, field.address, &options); });
  OnDeserializedField(field, propName, options);
}

int SerializeContextBase::SetObjectRef(const rt::Ref<rt::EngineObject>& object) {
  if (!object) return -1;
  // Properties that refer to the same object share its position.
  size_t index = std::find(_objectRefs.begin(), _objectRefs.end(), object) - _objectRefs.begin();
  if (index == _objectRefs.size()) _objectRefs.push_back(object);
  return int(index);
}

// In a context without objects, the references A, none, B and A give the row 0, -1, 1, 0.
void SerializeContextBase::SetObjectRefMapping(const std::string& propName, int refIndex,
                                               const rt::Ref<rt::EngineObject>& object) {
  if (refIndex < 0) throw rt::ArgumentOutOfRangeException("refIndex");
  auto mapping = std::ranges::find(_objectRefMappings, propName, &PropObjRefData::propName);
  if (mapping == _objectRefMappings.end()) mapping = _objectRefMappings.insert(mapping, {propName, {}});
  // Places that were passed over hold -1, which reads as none.
  if (mapping->refDataList.size() <= size_t(refIndex)) mapping->refDataList.resize(size_t(refIndex) + 1, -1);
  mapping->refDataList[refIndex] = SetObjectRef(object);
}

rt::Ref<rt::EngineObject> SerializeContextBase::GetObjectRefMapping(const std::string& propName, int refIndex,
                                                                    const rt::Type& type) const {
  for (const PropObjRefData& mapping : _objectRefMappings) {
    if (mapping.propName != propName) continue;
    if (size_t(refIndex) >= mapping.refDataList.size()) break;
    // A -1 becomes the largest size_t, so the bounds check below treats it as no object.
    auto index = size_t(mapping.refDataList[refIndex]);
    if (index >= _objectRefs.size() || !_objectRefs[index]) break;
    const rt::Ref<rt::EngineObject>& object = _objectRefs[index];
    if (object->GetType().IsSubclassOf(type)) return object;
    // Logged instead of thrown, so that the rest of the field can still be read.
    rt::LogException(std::make_exception_ptr(
        rt::InvalidCastException(fmt::format("{}: {} is no {}", propName, object->ToString(), type.GetFullName()))));
  }
  return nullptr;
}

void SelfSerializeContext::SetSerializedData(const std::string& propName, std::vector<uint8_t> bytes) {
  auto found = std::ranges::find(serializedData, propName, &SerializedData::propName);
  if (found == serializedData.end()) found = serializedData.insert(found, {propName, {}});
  found->data = std::move(bytes);
}

std::span<const uint8_t> SelfSerializeContext::GetSerializedData(const std::string& propName) const {
  auto found = std::ranges::find(serializedData, propName, &SerializedData::propName);
  return found == serializedData.end() ? std::span<const uint8_t>() : found->data;
}

void SerializeServiceProvider::SetPropName(const std::string& name) {
  // The same name twice in a row goes on from the former count.
  if (name != _propName) ObjectRefIndex = 0;
  _propName = name;
}

rt::Ref<rt::Object> SerializeServiceProvider::GetService(const rt::Type& type) const {
  // Gives null once the options have been returned, because the context is cleared then.
  if (&type == &SerializerOptions::StaticType()) return Context;
  throw rt::NotSupportedException(fmt::format("there is no service {}", type.GetFullName()));
}

void SerializeServiceProvider::PutNextReference(const rt::Ref<rt::EngineObject>& object) {
  Context->SetObjectRefMapping(_propName, ObjectRefIndex++, object);
}

rt::Ref<rt::EngineObject> SerializeServiceProvider::TakeNextReference(bool present, const rt::Type& type) {
  // Counted even when absent, because the writing gave a null reference a place too.
  int index = ObjectRefIndex++;
  return present ? Context->GetObjectRefMapping(_propName, index, type) : nullptr;
}

RT_CLASS(PropObjRefData, RT_FIELD(propName), RT_FIELD(refDataList));
// _isFilled is not described here, so it is not saved; AfterLoad sets it again.
RT_CLASS(SerializeContextBase, RT_BASES(rt::ISaveCallbacks), RT_MARK(rt::Serializable),
         RT_FIELD(_objectRefs).Hidden().With(rt::Serialized),
         RT_FIELD(_objectRefMappings).Hidden().With(rt::Serialized));
RT_CLASS(SelfSerializeContext::SerializedData, RT_FIELD(propName), RT_FIELD(data));
RT_CLASS(SelfSerializeContext, RT_BASES(SerializeContextBase), RT_FIELD(serializedData));

}  // namespace Stowbin::SceneObjectFormatting
