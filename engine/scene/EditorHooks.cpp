/*
 * Registers the interface with the engine's type descriptions.
 */
#include "engine/scene/EditorHooks.h"

#include "engine/core/Describe.h"

RT_CLASS(rt::IEditorHooks);
