/*
 * Registers the persistence records with the runtime and the serializer, giving each stored field
 * its order number and name.
 */
#include "world/simworld/entity/data/EntityPersistenceData.h"

namespace Kestrum::Nimbo::SimWorld {

// A closed union stores a tag with the value to tell its class. A further implementation needs a
// tag other than 0.
RT_CLASS(IEntityPersistenceData, RT_MARK(Stowbin::ClosedUnion));
RT_CLASS(EntityPersistenceResetAfterSeconds, RT_BASES(ObservableRecord, IEntityPersistenceData), STOWBIN_RECORD,
         STOWBIN_TAG(IEntityPersistenceData, 0), RT_MARK(Keelmoor::SavableAttribute),
         STOWBIN_FIELD(0, _timeStamp).As("timeStamp"), STOWBIN_FIELD(1, _resetAfter).As("resetAfter"));
// Order 0 is free.
RT_CLASS(EntityPersistenceData, RT_BASES(ObservableRecord), STOWBIN_RECORD, RT_MARK(Keelmoor::SavableAttribute),
         STOWBIN_FIELD(1, _mode).As("mode"), STOWBIN_FIELD(2, _data).As("data"));

}  // namespace Kestrum::Nimbo::SimWorld
