#include "scene-tools/screen-adapter/VirtualCamera.h"

#include "engine/core/Describe.h"

RT_CLASS(Kestrum::Nimbo::ScreenAdapter::LensSettings, RT_FIELD(FieldOfView), RT_FIELD(OrthographicSize),
         RT_FIELD(Aspect), RT_FIELD(Orthographic));
RT_CLASS(Kestrum::Nimbo::ScreenAdapter::VirtualCamera, RT_BASES(rt::Behaviour), RT_FIELD(lens));
