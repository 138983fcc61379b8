#include "scene-tools/back-key/ViewBinder.h"

#include "engine/core/Describe.h"

RT_CLASS(App::Main::ViewBinder, RT_BASES(rt::Component));
