// The same classes in another game.
#include "engine/modules/tests/games/lodge/Lodge.cpp"
