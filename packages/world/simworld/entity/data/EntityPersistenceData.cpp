#include "world/simworld/entity/data/EntityPersistenceData.h"

RT_CLASS(Kestrum::Nimbo::SimWorld::IEntityPersistenceData, RT_MARK(Stowbin::ClosedUnion));
RT_CLASS(Kestrum::Nimbo::SimWorld::EntityPersistenceResetAfterSeconds,
         RT_BASES(Kestrum::Nimbo::SimWorld::ObservableRecord, Kestrum::Nimbo::SimWorld::IEntityPersistenceData),
         STOWBIN_RECORD, STOWBIN_TAG(Kestrum::Nimbo::SimWorld::IEntityPersistenceData, 0),
         RT_MARK(Keelmoor::SavableAttribute), STOWBIN_FIELD(0, _timeStamp).As("timeStamp"),
         STOWBIN_FIELD(1, _resetAfter).As("resetAfter"));
// Order 0 is free.
RT_CLASS(Kestrum::Nimbo::SimWorld::EntityPersistenceData, RT_BASES(Kestrum::Nimbo::SimWorld::ObservableRecord),
         STOWBIN_RECORD, RT_MARK(Keelmoor::SavableAttribute), STOWBIN_FIELD(1, _mode).As("mode"),
         STOWBIN_FIELD(2, _data).As("data"));
