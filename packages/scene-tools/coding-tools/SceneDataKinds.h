#pragma once
#include "engine/animation/AnimationCurve.h"
#include "engine/core/Enum.h"
#include "engine/math/Color.h"
#include "engine/scene/SceneObject.h"

namespace rt {
class Animator;
class AnimatorController;
class AudioClip;
class Camera;
class Canvas;
class Gradient;
class Material;
class MeshRenderer;
class RectTransform;
class Shader;
class SkinnedMeshRenderer;
class Sprite;
class Text;
class TextAsset;
class Texture;
class Texture2D;
class UIImage;
}  // namespace rt

// Every kind of value that a scene's table can hold: its name, its number and its type.
#define SCENE_DATA_KINDS(KIND)                                    \
  KIND(Object, 27, rt::Ref<rt::EngineObject>)                     \
  KIND(Int, 1, int32_t)                                           \
  KIND(Long, 24, int64_t)                                         \
  KIND(Float, 2, float)                                           \
  KIND(Double, 25, double)                                        \
  KIND(String, 6, std::string)                                    \
  KIND(Bool, 7, bool)                                             \
  KIND(Vector2, 8, rt::Vector2)                                   \
  KIND(Vector3, 9, rt::Vector3)                                   \
  KIND(Vector4, 10, rt::Vector4)                                  \
  KIND(Gradient, 26, rt::Ref<rt::Gradient>)                       \
  KIND(SceneObject, 3, rt::Ref<rt::SceneObject>)                  \
  KIND(Transform, 4, rt::Ref<rt::Transform>)                      \
  KIND(Texture, 11, rt::Ref<rt::Texture>)                         \
  KIND(Texture2D, 12, rt::Ref<rt::Texture2D>)                     \
  KIND(Sprite, 13, rt::Ref<rt::Sprite>)                           \
  KIND(Color, 16, rt::Color)                                      \
  KIND(AudioClip, 18, rt::Ref<rt::AudioClip>)                     \
  KIND(AnimationCurve, 19, rt::AnimationCurve)                    \
  KIND(Camera, 20, rt::Ref<rt::Camera>)                           \
  KIND(Canvas, 21, rt::Ref<rt::Canvas>)                           \
  KIND(RectTransform, 5, rt::Ref<rt::RectTransform>)              \
  KIND(MeshRenderer, 22, rt::Ref<rt::MeshRenderer>)               \
  KIND(SkinnedMeshRenderer, 23, rt::Ref<rt::SkinnedMeshRenderer>) \
  KIND(Image, 14, rt::Ref<rt::UIImage>)                           \
  KIND(TxtMesh_Text, 15, rt::Ref<rt::Text>)                       \
  KIND(Animator, 17, rt::Ref<rt::Animator>)                       \
  KIND(TextAsset, 28, rt::Ref<rt::TextAsset>)                     \
  KIND(Material, 31, rt::Ref<rt::Material>)                       \
  KIND(Shader, 32, rt::Ref<rt::Shader>)                           \
  KIND(RuntimeAnimatorController, 33, rt::Ref<rt::AnimatorController>)

namespace Kestrum::CodingTools {

#define KIND(Name, Number, T) , Name = Number
enum class SceneDataType : int32_t { Null = 0 SCENE_DATA_KINDS(KIND) };
#undef KIND
#define KIND(Name, Number, T) , Name
RT_ENUM(SceneDataType, Null SCENE_DATA_KINDS(KIND))
#undef KIND

}  // namespace Kestrum::CodingTools
