#pragma once
#include "scripting/quilox/variables/ValueKinds.h"

// The kinds of value for which the library's families, such as list randomizers and radio receivers, have a class each.
#define QUILLFOX_COMMON_KINDS(X)           \
  X(Int, int)                              \
  X(Float, float)                          \
  X(String, Quillfox::Text)                \
  X(Bool, bool)                            \
  X(Vector2, rt::Vector2)                  \
  X(Vector3, rt::Vector3)                  \
  X(Vector4, rt::Vector4)                  \
  X(Quaternion, rt::Quaternion)            \
  X(Color, rt::Color)                      \
  X(Transform, rt::Ref<rt::Transform>)     \
  X(SceneObject, rt::Ref<rt::SceneObject>) \
  X(Object, rt::Ref<rt::EngineObject>)
