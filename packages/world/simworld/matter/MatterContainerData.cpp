#include "world/simworld/matter/MatterContainerData.h"

namespace Kestrum::Nimbo::SimWorld::Matters {

RT_CLASS(MatterContainerData, RT_BASES(ObservableRecord), STOWBIN_RECORD, RT_MARK(Keelmoor::SavableAttribute),
         STOWBIN_FIELD(0, _matterId), STOWBIN_FIELD(1, _amount));
RT_CLASS(MatterContainerSectionData, RT_BASES(ObservableRecord, IEntityDataSection), STOWBIN_RECORD,
         STOWBIN_TAG(IEntityDataSection, 0), RT_MARK(Keelmoor::SavableAttribute),
         STOWBIN_FIELD(0, _dataList.source).As("_dataList"));

}  // namespace Kestrum::Nimbo::SimWorld::Matters
