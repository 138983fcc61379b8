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

// Every kind of value that a scene's table can hold: its name and its type.
#define SCENE_DATA_KINDS(KIND)                                \
  KIND(Object, rt::Ref<rt::EngineObject>)                     \
  KIND(Int, int32_t)                                          \
  KIND(Long, int64_t)                                         \
  KIND(Float, float)                                          \
  KIND(Double, double)                                        \
  KIND(String, std::string)                                   \
  KIND(Bool, bool)                                            \
  KIND(Vector2, rt::Vector2)                                  \
  KIND(Vector3, rt::Vector3)                                  \
  KIND(Vector4, rt::Vector4)                                  \
  KIND(Gradient, rt::Ref<rt::Gradient>)                       \
  KIND(SceneObject, rt::Ref<rt::SceneObject>)                 \
  KIND(Transform, rt::Ref<rt::Transform>)                     \
  KIND(Texture, rt::Ref<rt::Texture>)                         \
  KIND(Texture2D, rt::Ref<rt::Texture2D>)                     \
  KIND(Sprite, rt::Ref<rt::Sprite>)                           \
  KIND(Color, rt::Color)                                      \
  KIND(AudioClip, rt::Ref<rt::AudioClip>)                     \
  KIND(AnimationCurve, rt::AnimationCurve)                    \
  KIND(Camera, rt::Ref<rt::Camera>)                           \
  KIND(Canvas, rt::Ref<rt::Canvas>)                           \
  KIND(RectTransform, rt::Ref<rt::RectTransform>)             \
  KIND(MeshRenderer, rt::Ref<rt::MeshRenderer>)               \
  KIND(SkinnedMeshRenderer, rt::Ref<rt::SkinnedMeshRenderer>) \
  KIND(Image, rt::Ref<rt::UIImage>)                           \
  KIND(TxtMesh_Text, rt::Ref<rt::Text>)                       \
  KIND(Animator, rt::Ref<rt::Animator>)                       \
  KIND(TextAsset, rt::Ref<rt::TextAsset>)                     \
  KIND(Material, rt::Ref<rt::Material>)                       \
  KIND(Shader, rt::Ref<rt::Shader>)                           \
  KIND(RuntimeAnimatorController, rt::Ref<rt::AnimatorController>)

namespace Kestrum::CodingTools {

enum class SceneDataType : int32_t {
  Null = 0,
  Int = 1,
  Float = 2,
  SceneObject = 3,
  Transform = 4,
  RectTransform = 5,
  String = 6,
  Bool = 7,
  Vector2 = 8,
  Vector3 = 9,
  Vector4 = 10,
  Texture = 11,
  Texture2D = 12,
  Sprite = 13,
  Image = 14,
  TxtMesh_Text = 15,
  Color = 16,
  Animator = 17,
  AudioClip = 18,
  AnimationCurve = 19,
  Camera = 20,
  Canvas = 21,
  MeshRenderer = 22,
  SkinnedMeshRenderer = 23,
  Long = 24,
  Double = 25,
  Gradient = 26,
  Object = 27,
  TextAsset = 28,
  Material = 31,
  Shader = 32,
  RuntimeAnimatorController = 33
};
RT_ENUM(SceneDataType, Null, Int, Float, SceneObject, Transform, RectTransform, String, Bool, Vector2, Vector3, Vector4,
        Texture, Texture2D, Sprite, Image, TxtMesh_Text, Color, Animator, AudioClip, AnimationCurve, Camera, Canvas,
        MeshRenderer, SkinnedMeshRenderer, Long, Double, Gradient, Object, TextAsset, Material, Shader,
        RuntimeAnimatorController)

}  // namespace Kestrum::CodingTools
