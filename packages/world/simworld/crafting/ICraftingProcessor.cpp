/*
 * Registers the interface with the object system, with IProcessor as base.
 */
#include "world/simworld/crafting/ICraftingProcessor.h"

#include "engine/core/Describe.h"

RT_CLASS(Kestrum::Nimbo::SimWorld::Crafting::ICraftingProcessor, RT_BASES(Kestrum::Nimbo::SimWorld::IProcessor));
