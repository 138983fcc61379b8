#include "world/simworld/matter/MatterContainerData.h"

RT_CLASS(Kestrum::Nimbo::SimWorld::Matters::MatterContainerData, RT_BASES(Kestrum::Nimbo::SimWorld::ObservableRecord),
         STOWBIN_RECORD, RT_MARK(Keelmoor::SavableAttribute), STOWBIN_FIELD(0, _matterId), STOWBIN_FIELD(1, _amount));
RT_CLASS(Kestrum::Nimbo::SimWorld::Matters::MatterContainerSectionData,
         RT_BASES(Kestrum::Nimbo::SimWorld::ObservableRecord, Kestrum::Nimbo::SimWorld::IEntityDataSection),
         STOWBIN_RECORD, STOWBIN_TAG(Kestrum::Nimbo::SimWorld::IEntityDataSection, 0),
         RT_MARK(Keelmoor::SavableAttribute), STOWBIN_FIELD(0, _dataList.source).As("_dataList"));
