/*
 * Records which entities belong to a stage, either in tables in memory or in a saved container.
 * The base class holds the rules: it decides whether an entity counts as preset or common, under
 * which id it is kept, and in which order records change. The two derived classes only store and
 * look up. Since the kind is worked out from the records themselves, it has to be settled before
 * any of them is changed.
 */
#include "world/simworld/stage/StageSerializers.h"

#include <fmt/format.h>

#include "world/simworld/SimWorldMan.h"
#include "world/simworld/entity/EntityExtensions.h"
#include "world/simworld/entity/SWEntity.h"
#include "world/simworld/internal/EntityMoves.h"
#include "world/simworld/stage/InMemoryDatabase.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(IStageSerializer, RT_BASES(rt::IDisposable));
RT_CLASS(StageSerializerBase, RT_BASES(IStageSerializer));
RT_CLASS(StageSerializerInMemory, RT_BASES(StageSerializerBase));
RT_CLASS(StageSerializerToFile, RT_BASES(StageSerializerBase));

namespace {

// Returns a copy of the ids, so the collection may change while a caller goes through them.
template <class Range>
std::vector<uint32_t> KeysOf(const Range& entries) {
  std::vector<uint32_t> keys;
  for (const auto& [key, value] : entries) keys.push_back(key);
  return keys;
}

}  // namespace

// ---- What both have in common

StageEntityKind StageSerializerBase::GetKind(const rt::Ref<SWEntity>& entity) const {
  if (EntityExtensions::GetStageEntityKind(entity) == StageEntityKind::Common) return StageEntityKind::Common;
  uint32_t id = entity->GetPresetId();
  // A preset entity counts as this stage's own if it is recorded here, was deleted here, or is
  // still being initialized. One that is fully initialized and whose preset id is unknown here is
  // treated as common.
  bool isFromHere = GetEntityData(id, StageEntityKind::Preset) || IsEntityDeleted(id) ||
                    entity->GetLifeTimeState() < EntityLifeTimeState::DoneInitialize;
  return isFromHere ? StageEntityKind::Preset : StageEntityKind::Common;
}

uint32_t StageSerializerBase::GetId(const rt::Ref<SWEntity>& entity, StageEntityKind kind) const {
  return kind == StageEntityKind::Preset ? entity->GetPresetId() : entity->GetInstanceId();
}

void StageSerializerBase::AddEntity(rt::Ref<SWEntity> entity) {
  if (!Plainkit::IsValid(entity)) throw rt::NullReferenceException("ent");
  rt::Ref<EntityData> data = entity->GetEntityData();
  if (!data) throw rt::NullReferenceException("ent.EntityData");
  const StageEntityKind kind = GetKind(entity);
  const uint32_t id = GetId(entity, kind);
  const rt::Ref<SWEntity> alive = EntityMoves::FindAlive(entity->GetInstanceId());
  // Checked before anything is written, so a refused entity leaves the records as they were.
  if (alive && alive != entity) throw rt::ArgumentException(fmt::format("相同的instanceId：{0}", id));
  // An update may have changed where the record lies.
  Link link = GetEntityData(id, kind);
  const bool isNew = !link;
  if (isNew) link = rt::New<EntityChildData>();
  // A new link is filled before AddRecord, so the collection does not receive an empty one. A link
  // that is already recorded is updated in place, and nothing else has to change.
  EntityMoves::FillLink(*link, entity);
  if (!isNew) return;
  AddRecord(id, link, kind);
  // A preset entity that comes back must not stay listed as deleted: DropDoubledEntities would
  // take out its link when a saved stage is next opened.
  if (kind == StageEntityKind::Preset) RemoveDeletedRecord(id);
}

// Kind and id are taken first, because GetKind looks at the records that change below. An invalid
// entity is ignored.
void StageSerializerBase::RemoveEntity(rt::Ref<SWEntity> entity) {
  if (!Plainkit::IsValid(entity)) return;
  StageEntityKind kind = GetKind(entity);
  uint32_t id = GetId(entity, kind);
  // Only preset entities leave a mark, since they come with the scene again. It is set before the
  // link goes: if a saved stage keeps both, DropDoubledEntities removes the link at the next
  // opening.
  if (kind == StageEntityKind::Preset) AddDeletedRecord(id);
  RemoveRecord(id, kind);
}

// ---- In memory

StageSerializerInMemory::StageSerializerInMemory(const std::string& stageName) {
  // The tables are shared by name: a stage "Main" uses "Main.commonEntities" and two more, and
  // gets the existing ones if they are there.
  rt::Ref<InMemoryDatabase> database = SimWorldMan::GetInMemoryDB();
  _commonEntities = database->GetOrCreateTable<uint32_t, Link>(stageName + ".commonEntities");
  _presetEntities = database->GetOrCreateTable<uint32_t, Link>(stageName + ".presetEntities");
  _deletedEntities = database->GetOrCreateTable<uint32_t, bool>(stageName + ".deletedEntities");
}

StageSerializerInMemory::Table& StageSerializerInMemory::GetCollection(StageEntityKind kind) const {
  return kind == StageEntityKind::Preset ? *_presetEntities : *_commonEntities;
}

std::vector<uint32_t> StageSerializerInMemory::GetCommonInstances() const { return KeysOf(_commonEntities->items); }
std::vector<uint32_t> StageSerializerInMemory::GetPresetInstances() const { return KeysOf(_presetEntities->items); }

StageSerializerBase::Link StageSerializerInMemory::GetEntityData(uint32_t instanceId, StageEntityKind kind) const {
  const auto& links = GetCollection(kind).items;
  auto found = links.find(instanceId);
  return found == links.end() ? nullptr : found->second;
}
StageSerializerBase::Link StageSerializerInMemory::GetEntityData(const rt::Ref<SWEntity>& entity) const {
  // Returns none for an invalid entity, where the serializer to a file throws.
  if (!Plainkit::IsValid(entity)) return nullptr;
  const StageEntityKind kind = GetKind(entity);
  return GetEntityData(GetId(entity, kind), kind);
}
bool StageSerializerInMemory::IsEntityDeleted(uint32_t instanceId) const {
  return _deletedEntities->items.contains(instanceId);
}

void StageSerializerInMemory::AddRecord(uint32_t instanceId, Link link, StageEntityKind kind) {
  GetCollection(kind).items[instanceId] = std::move(link);
}
void StageSerializerInMemory::RemoveRecord(uint32_t instanceId, StageEntityKind kind) {
  GetCollection(kind).items.erase(instanceId);
}
// The key alone counts, as IsEntityDeleted only asks whether it is there.
void StageSerializerInMemory::AddDeletedRecord(uint32_t instanceId) { _deletedEntities->items[instanceId] = true; }
void StageSerializerInMemory::RemoveDeletedRecord(uint32_t instanceId) { _deletedEntities->items.erase(instanceId); }

// ---- In a file

StageSerializerToFile::StageSerializerToFile(const std::string& stageName)
    : _sal(rt::New<SimWorldKeelmoor<StageData>>(stageName)) {
  try {
    _sal->Load();
  } catch (...) {
    // When a constructor throws, the object's own Dispose is never reached by a caller, so the
    // container has to be released here.
    _sal->Dispose();
    throw;
  }
  // Runs after loading and before anyone can ask for ids, so callers do not meet an entity in two
  // places.
  _sal->GetData()->DropDoubledEntities();
}

void StageSerializerToFile::Dispose() { _sal->Dispose(); }

rt::Ref<StageData::Links> StageSerializerToFile::GetCollection(StageEntityKind kind) const {
  rt::Ref<StageData> data = _sal->GetData();
  return kind == StageEntityKind::Common ? data->GetCommonEntities() : data->GetPresetEntities();
}

std::vector<uint32_t> StageSerializerToFile::GetCommonInstances() const {
  return KeysOf(*GetCollection(StageEntityKind::Common));
}
std::vector<uint32_t> StageSerializerToFile::GetPresetInstances() const {
  return KeysOf(*GetCollection(StageEntityKind::Preset));
}

StageSerializerBase::Link StageSerializerToFile::GetEntityData(uint32_t instanceId, StageEntityKind kind) const {
  // Stays empty when the id is not found, which callers read as not recorded.
  Link link;
  GetCollection(kind)->TryGetValue(instanceId, link);
  return link;
}
StageSerializerBase::Link StageSerializerToFile::GetEntityData(const rt::Ref<SWEntity>& entity) const {
  if (!Plainkit::IsValid(entity)) throw rt::ArgumentNullException("ent");
  const StageEntityKind kind = GetKind(entity);
  return GetEntityData(GetId(entity, kind), kind);
}
bool StageSerializerToFile::IsEntityDeleted(uint32_t instanceId) const {
  return _sal->GetData()->GetDeletedPresetEntities()->Contains(instanceId);
}

void StageSerializerToFile::AddRecord(uint32_t instanceId, Link link, StageEntityKind kind) {
  GetCollection(kind)->Set(instanceId, std::move(link));
}
void StageSerializerToFile::RemoveRecord(uint32_t instanceId, StageEntityKind kind) {
  GetCollection(kind)->Remove(instanceId);
}
void StageSerializerToFile::AddDeletedRecord(uint32_t instanceId) {
  // Adds without looking for the id first. Repeats are dropped when the record is read again, and
  // RemoveDeletedRecord copes with them until then.
  _sal->GetData()->GetDeletedPresetEntities()->Add(instanceId);
}
void StageSerializerToFile::RemoveDeletedRecord(uint32_t instanceId) {
  auto deleted = _sal->GetData()->GetDeletedPresetEntities();
  // It may stand there more than once.
  while (deleted->Remove(instanceId)) {
  }
}

}  // namespace Kestrum::Nimbo::SimWorld
