#pragma once
#include "world/simworld/serializing/SimWorldKeelmoor.h"
#include "world/simworld/stage/IStageSerializer.h"
#include "world/simworld/stage/StageData.h"

// The keepers of stages, one for each way of saving that a stage can have.
namespace Kestrum::Nimbo::SimWorld {

class StageSerializerBase : public rt::Object, public virtual IStageSerializer {
  RT_OBJECT(StageSerializerBase)
  // An entity whose data lies in a data bag is recorded as a pointer to that. NullReferenceException for a missing entity
  // or one without data, ArgumentException where another spawned entity has its id.
  void AddEntity(rt::Ref<SWEntity> entity) final;
  void RemoveEntity(rt::Ref<SWEntity> entity) override;
  void Dispose() override {}

 protected:
  // One that was placed with another stage's scene is not there when this one starts: it is made anew, as those are that
  // were spawned.
  StageEntityKind GetKind(const rt::Ref<SWEntity>& entity) const;
  // Returns the id under which it is recorded: for one of this stage's scene the id that it has there.
  uint32_t GetId(const rt::Ref<SWEntity>& entity, StageEntityKind kind) const;

  using Link = rt::Ref<EntityChildData>;
  virtual void AddRecord(uint32_t instanceId, Link link, StageEntityKind kind) = 0;
  virtual void RemoveRecord(uint32_t instanceId, StageEntityKind kind) = 0;
  virtual void AddDeletedRecord(uint32_t instanceId) = 0;
  virtual void RemoveDeletedRecord(uint32_t instanceId) = 0;
};

// Keeps them in the world's in-memory database: a stage that is made again under its name finds what it left.
class StageSerializerInMemory : public StageSerializerBase {
  RT_OBJECT(StageSerializerInMemory)
  explicit StageSerializerInMemory(const std::string& stageName);
  std::vector<uint32_t> GetCommonInstances() const override;
  std::vector<uint32_t> GetPresetInstances() const override;
  Link GetEntityData(uint32_t instanceId, StageEntityKind kind) const override;
  Link GetEntityData(const rt::Ref<SWEntity>& entity) const override;
  bool IsEntityDeleted(uint32_t instanceId) const override;

 protected:
  void AddRecord(uint32_t instanceId, Link link, StageEntityKind kind) override;
  void RemoveRecord(uint32_t instanceId, StageEntityKind kind) override;
  void AddDeletedRecord(uint32_t instanceId) override;
  void RemoveDeletedRecord(uint32_t instanceId) override;

 private:
  using Table = StageData::Links::Source;
  Table& GetCollection(StageEntityKind kind) const;
  rt::Ref<Table> _commonEntities, _presetEntities;
  rt::Ref<Keelmoor::Dictionary<uint32_t, bool>> _deletedEntities;
};

// Keeps them in a container of the stage's name, over restarts of the app.
class StageSerializerToFile : public StageSerializerBase {
  RT_OBJECT(StageSerializerToFile)
  // Loads what is stored. UnableToLoadDataException where that and its backups cannot be read.
  explicit StageSerializerToFile(const std::string& stageName);
  std::vector<uint32_t> GetCommonInstances() const override;
  std::vector<uint32_t> GetPresetInstances() const override;
  Link GetEntityData(uint32_t instanceId, StageEntityKind kind) const override;
  // ArgumentNullException for a missing entity.
  Link GetEntityData(const rt::Ref<SWEntity>& entity) const override;
  bool IsEntityDeleted(uint32_t instanceId) const override;
  bool WasRestored() const override { return _sal->GetSWSerializer()->WasRestored(_sal->GetId()); }
  void Dispose() override;

 protected:
  void AddRecord(uint32_t instanceId, Link link, StageEntityKind kind) override;
  void RemoveRecord(uint32_t instanceId, StageEntityKind kind) override;
  void AddDeletedRecord(uint32_t instanceId) override;
  void RemoveDeletedRecord(uint32_t instanceId) override;

 private:
  rt::Ref<StageData::Links> GetCollection(StageEntityKind kind) const;
  rt::Ref<SimWorldKeelmoor<StageData>> _sal;
};

}  // namespace Kestrum::Nimbo::SimWorld
