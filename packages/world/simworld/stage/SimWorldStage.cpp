#include "world/simworld/stage/SimWorldStage.h"

#include "saving/stowbin-hybrid/Marks.h"

RT_CLASS(Kestrum::Nimbo::SimWorld::IStageModule, RT_BASES(rt::IDisposable));
RT_CLASS(Kestrum::Nimbo::SimWorld::IStageModuleConf, RT_MARK(Stowbin::Hybrid::UnloadableUnionAttribute));
RT_CLASS(Kestrum::Nimbo::SimWorld::ICreateStageModuleSimple);
RT_CLASS(Kestrum::Nimbo::SimWorld::ICreateStageModule, RT_BASES(Kestrum::Nimbo::SimWorld::ICreateStageModuleSimple));
