#pragma once
#include "rendering/corvane/core/SceneExtensions.h"

namespace App::Main::TinyModule::CandyFloss::CandyFlossLibraryCache {

// RequireComponent<T>(object) returns the object's component of that class, which is added where there is none. In
// place of a scene object it also takes one of its components.
using ::Corvane::ComponentExtension::RequireComponent;
using ::Corvane::SceneObjectExtension::RequireComponent;

}  // namespace App::Main::TinyModule::CandyFloss::CandyFlossLibraryCache
