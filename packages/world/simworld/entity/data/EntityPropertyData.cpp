/*
 * Registers the five property maps as stored fields 0 to 4. What is stored is the plain source
 * dictionary of a map, not its observable wrapper.
 */
#include "world/simworld/entity/data/EntityPropertyData.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(EntityPropertyData, RT_BASES(ObservableRecord), STOWBIN_RECORD, RT_MARK(Keelmoor::SavableAttribute),
         STOWBIN_FIELD(0, _stringProps.source).As("_stringProps"), STOWBIN_FIELD(1, _intProps.source).As("_intProps"),
         STOWBIN_FIELD(2, _floatProps.source).As("_floatProps"), STOWBIN_FIELD(3, _boolProps.source).As("_boolProps"),
         STOWBIN_FIELD(4, _otherProps.source).As("_otherProps"));

}  // namespace Kestrum::Nimbo::SimWorld
