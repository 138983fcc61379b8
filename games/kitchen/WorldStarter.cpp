/*
 * Prepares the simulated world in two steps. PreSetup sets where the world is saved and which
 * library settings apply, both by app id, and OnSetup then supplies the entity manager and the
 * processors that make the world work. What is set here is static state, shared by the whole
 * process and not kept in the starter.
 */
#include "games/kitchen/WorldStarter.h"

#include "engine/core/Describe.h"
#include "world/simworld/automations/InteractionProcessors.h"
#include "world/simworld/camera/CameraManProcessor.h"
#include "world/simworld/crafting/EntityCraftingProcessor.h"
#include "world/simworld/drag/DragHoverDetection.h"
#include "world/simworld/drag/EntityDropProcessor.h"
#include "world/simworld/entity/CommonEntityLifeCycleMan.h"
#include "world/simworld/quests/CentralQuestProcessor.h"
#include "world/simworld/quests/QuestTriggerProcessor.h"
#include "world/simworld/serializing/SimWorldKmSerializer.h"
#include "world/simworld/swmp/NimboLibrarySettings.h"

namespace Hotfix_kitchen {

using namespace ::Kestrum::Nimbo::SimWorld;

// For the app id "kitchen" the save path becomes "appdata/simworld/kitchen", so each app id has a
// folder of its own.
void WorldStarter::PreSetup(Options) {
  // Another game may have a stage of the same name.
  SimWorldKmSerializer::savePath = "appdata/simworld/" + _appId;
  // The data packs have what the templates leave out.
  SWMP::LibrarySettings::SetSettings(rt::New<Nimbo::NimboLibrarySettings>(_appId));
}

void WorldStarter::OnSetup(Options) {
  // The manager is handed over as its interface, not as the concrete class.
  SimWorldMan::SetInstance(rt::Ref<IEntityLifeCycleMan>(rt::New<CommonEntityLifeCycleMan>()));
  // The features of this world are the ones registered from here on: camera, drag and drop,
  // crafting, interactions and quests.
  SimWorldMan::RegisterProcessor<CameraManProcessor>();
  SimWorldMan::RegisterProcessor<EntityDropProcessorV1>();
  SimWorldMan::RegisterProcessor<DefaultDragHoverDetectionProcessor>();
  SimWorldMan::RegisterProcessor<Crafting::EntityCraftingProcessor>();
  SimWorldMan::RegisterProcessor<InteractorsProcessor>();
  SimWorldMan::RegisterProcessor<InteractorSelectProcessor>();
  SimWorldMan::RegisterProcessor<InteractionsDisplayProcessor>();
  SimWorldMan::RegisterProcessor<Quests::QuestTriggerProcessor>();
  SimWorldMan::RegisterProcessor<Quests::CentralQuestProcessor>();
}

RT_CLASS(WorldStarter, RT_BASES(Kestrum::Nimbo::SimWorld::ISimworldStarter));

}  // namespace Hotfix_kitchen
