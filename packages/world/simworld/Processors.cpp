#include "world/simworld/Processors.h"

#include "engine/core/Describe.h"

RT_CLASS(Kestrum::Nimbo::SimWorld::IProcessor, RT_BASES(Plainkit::IDestroyable));

const rt::Tag Kestrum::Nimbo::SimWorld::EnsureProcessorAttribute{"EnsureProcessorAttribute"};
