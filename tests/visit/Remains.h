#pragma once
#include <gtest/gtest.h>

#include "engine/core/Module.h"
#include "engine/scene/SceneManager.h"
#include "host/stage/Remains.h"

using host::Remains;
