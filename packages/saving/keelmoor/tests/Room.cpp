/*
 * Registers the room's bases and the two fields of its body.
 */
#include "saving/keelmoor/tests/Room.h"

RT_CLASS(Keelmoor::Test::Room, RT_BASES(Keelmoor::ISavable, Keelmoor::DefaultImpl::SerializeRoot), STOWBIN_RECORD,
         STOWBIN_FIELD(0, _size), STOWBIN_FIELD(1, _shelf));
