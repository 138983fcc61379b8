// The same classes in another game.
#include "engine/modules/tests/games/hall/Hall.cpp"
