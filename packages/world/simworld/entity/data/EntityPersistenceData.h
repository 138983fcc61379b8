#pragma once
#include "engine/text/DateTime.h"
#include "world/simworld/entity/EntityConf.h"
#include "world/simworld/entity/data/ObservableRecord.h"

// Records with which games can note in their own save trees how an entity's state is kept. The world uses none of them.
namespace Kestrum::Nimbo::SimWorld {

class IEntityPersistenceData : public virtual rt::Interface {
  RT_INTERFACE(IEntityPersistenceData)
};

// The state is to be reset so many seconds after a moment.
class EntityPersistenceResetAfterSeconds : public ObservableRecord, public virtual IEntityPersistenceData {
  RT_OBJECT(EntityPersistenceResetAfterSeconds)
  rt::DateTime GetTimeStamp() const { return _timeStamp; }
  // The same moment in another kind of time is no change.
  void SetTimeStamp(rt::DateTime timeStamp) { SetValue(_timeStamp, timeStamp, "TimeStamp"); }
  int32_t GetResetAfter() const { return _resetAfter; }
  void SetResetAfter(int32_t seconds) { SetValue(_resetAfter, seconds, "ResetAfter"); }

 private:
  rt::DateTime _timeStamp;
  int32_t _resetAfter = 0;
};

class EntityPersistenceData : public ObservableRecord {
  RT_OBJECT(EntityPersistenceData)
  using Mode = EntityPersistenceConf::Mode;
  Mode GetMode() const { return _mode; }
  void SetMode(Mode mode) { SetValue(_mode, mode, "Mode"); }
  const rt::Ref<IEntityPersistenceData>& GetData() const { return _data; }
  // Changes inside the record are not reported.
  void SetData(rt::Ref<IEntityPersistenceData> data) { SetValue(_data, std::move(data), "Data"); }

 private:
  Mode _mode = Mode::Off;
  rt::Ref<IEntityPersistenceData> _data;
};

}  // namespace Kestrum::Nimbo::SimWorld
