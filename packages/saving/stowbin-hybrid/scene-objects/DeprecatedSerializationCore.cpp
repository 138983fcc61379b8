/*
 * Keeps a binary field's bytes at an index in props, while the engine objects met on the way go
 * into objectRefs and leave only a position in fieldObjMappings. Pooled options carry the data to
 * the serializer through their provider, which moves one step along fieldObjMappings for each
 * reference. Reading must therefore visit the stored fields in the order of writing, or references
 * reach the wrong fields. A writing sets the use counts to zero, runs the action, and then drops
 * the entries that were not counted.
 */
#include "saving/stowbin-hybrid/scene-objects/DeprecatedSerializationCore.h"

#include <algorithm>

#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "saving/stowbin-hybrid/internal/OptionsPool.h"

namespace Stowbin::SceneObjectFormatting {
namespace {

constexpr auto Pool = Internal::GetOptionsPool<DeprecatedSerializeServiceProvider>;
const rt::StateReset reset(rt::Until::ProcessEnds, [] { Pool().Clear(); });

// Each run starts at reference zero. Null data makes the options let go of the data before they
// return to the pool.
void SetProvider(const SerializerOptions& options, const rt::Ref<DeprecatedSerializeContextData>& data) {
  if (auto provider = rt::Cast<DeprecatedSerializeServiceProvider>(options.serviceProvider)) {
    provider->ContextData = data;
    provider->fieldIndex = 0;
  }
}

// The count stops at its limit: back at 0, an object that is in use would be tidied away.
void CountUse(ObjectRefCounted& entry) {
  if (entry.count < UINT16_MAX) ++entry.count;
}

// Returns the object's position.
int AddUse(std::vector<ObjectRefCounted>& entries, const rt::Ref<rt::EngineObject>& object, bool reuseFreeEntry) {
  if (!object) return -1;
  // One object gets one entry, however often it is met.
  auto entry = std::ranges::find_if(entries, [&](const auto& each) { return each.target == object; });
  if (entry == entries.end()) {
    // An emptied entry is taken again only for a caller that asks for it; otherwise a new object
    // goes to the end.
    if (reuseFreeEntry) entry = std::ranges::find_if(entries, [](const auto& each) { return !each.target; });
    if (entry == entries.end()) entry = entries.emplace(entry);
    *entry = {object, 0};
  }
  CountUse(*entry);
  return int(entry - entries.begin());
}

rt::Ref<rt::EngineObject> TargetOf(const ObjectRefCounted& entry, const rt::Type& type) {
  if (!entry.target) return nullptr;
  if (entry.target->GetType().IsSubclassOf(type)) return entry.target;
  throw rt::InvalidCastException(fmt::format("{} is no {}", entry.target->ToString(), type.GetFullName()));
}

}  // namespace

rt::Ref<rt::Object> DeprecatedSerializeServiceProvider::GetService(const rt::Type& type) const {
  return &type == &DeprecatedSerializeContextData::StaticType() ? ContextData : nullptr;
}

void DeprecatedSerializeServiceProvider::PutNextReference(const rt::Ref<rt::EngineObject>& object) {
  if (fieldIndex < 0) throw rt::IndexOutOfRangeException("fieldIndex");
  size_t position = fieldIndex++;
  std::vector<int32_t>& mappings = ContextData->fieldObjMappings;
  // A null or destroyed object takes a place too, as -1, so that later references keep their
  // positions.
  if (mappings.size() <= position) mappings.resize(position + 1, -1);
  mappings[position] = AddUse(ContextData->objectRefs, object, false);
}

rt::Ref<rt::EngineObject> DeprecatedSerializeServiceProvider::TakeNextReference(bool present, const rt::Type& type) {
  // The count moves on even when nothing is present, since the writing used a place for it as
  // well.
  size_t position = fieldIndex++;
  if (!present || position >= ContextData->fieldObjMappings.size()) return nullptr;
  // A stored -1 turns into the largest size_t here and fails the bounds check below, so it reads
  // as none.
  size_t index = ContextData->fieldObjMappings[position];
  return index < ContextData->objectRefs.size() ? TargetOf(ContextData->objectRefs[index], type) : nullptr;
}

void DeprecatedSerializationCore::WithOptions(const Data& data, const rt::Action<SerializerOptions&>& use) {
  rt::Ref<SerializerOptions> options = Pool().Get();
  SetProvider(*options, data);
  Internal::UseOptions(options, use, [](const rt::Ref<SerializerOptions>& used) {
    // Cleared before the release, so that the pool does not hold on to the data.
    SetProvider(*used, nullptr);
    Pool().Release(used);
  });
}

void DeprecatedSerializationCore::Prepare(Data& data) {
  if (!data) data = rt::New<DeprecatedSerializeContextData>();
  for (ObjectRefCounted& entry : data->objectRefs) entry.count = 0;
}

// An unused entry before a used one stays, emptied, because fieldObjMappings holds positions that
// a removal would shift. With counts of 0, 2 and 0 the first is emptied and the last removed,
// which leaves two entries.
void DeprecatedSerializationCore::Tidy(DeprecatedSerializeContextData& data) {
  for (ObjectRefCounted& entry : data.objectRefs) {
    if (entry.count == 0) entry.target = nullptr;
  }
  while (!data.objectRefs.empty() && !data.objectRefs.back().target) data.objectRefs.pop_back();
}

void DeprecatedSerializationCore::WriteField(const Data& data, FieldValue field, int index,
                                             SerializerOptions& options) {
  if (index < 0) throw rt::IndexOutOfRangeException("index");
  std::vector<SerializedFieldEntry>& props = data->props;
  rt::Guarded([&] {
    // The bytes go to a local vector first, so a failed writing leaves what the index held before.
    std::vector<uint8_t> bytes;
    StowbinSerializer::Serialize(field.type, field.address, bytes, &options);
    // Writing index 2 when there is one entry makes three; the one between stays empty and is
    // skipped when read.
    if (props.size() <= size_t(index)) props.resize(size_t(index) + 1);
    props[index].mpBytes = bytes;
  });
}

void DeprecatedSerializationCore::ReadField(const Data& data, FieldValue field, int index, SerializerOptions& options) {
  // A negative index becomes huge as size_t and is passed over like one beyond the end.
  if (!data || size_t(index) >= data->props.size() || data->props[index].mpBytes.empty()) return;
  rt::Guarded([&] { StowbinSerializer::Deserialize(field.type, data->props[index].mpBytes, field.address, &options); });
}

void DeprecatedSerializationCore::SerializeObject(const Data& data, const rt::Ref<rt::EngineObject>& objRef,
                                                  int& outIndex) {
  outIndex = AddUse(data->objectRefs, objRef, true);
}

void DeprecatedSerializationCore::ReadObject(const Data& data, FieldValue reference, int index) {
  if (!data || size_t(index) >= data->objectRefs.size()) return;
  const rt::ContainerOps& ops = reference.type.GetContainer();
  // Counted before the class check, so the use stands even if TargetOf throws.
  CountUse(data->objectRefs[index]);
  ops.set(reference.address, TargetOf(data->objectRefs[index], ops.element()).Get());
}

RT_CLASS(ObjectRefCounted, RT_FIELD(target), RT_FIELD(count).With(rt::NotSerialized));
RT_CLASS(SerializedFieldEntry, RT_FIELD(mpBytes));
RT_CLASS(DeprecatedSerializeContextData, RT_MARK(rt::Serializable), RT_FIELD(objectRefs), RT_FIELD(fieldObjMappings),
         RT_FIELD(props));

}  // namespace Stowbin::SceneObjectFormatting
