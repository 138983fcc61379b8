#pragma once
#include "engine/animation/Animator.h"
#include "engine/assets/TextAsset.h"
#include "engine/audio/AudioClip.h"
#include "engine/core/Event.h"
#include "engine/graphics/Texture2D.h"
#include "engine/render/MeshRenderer.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Text.h"
#include "engine/ui/UIImage.h"

namespace Kestrum::Nimbo::StoryPlus {

// The kinds of values, in the order of their numbers: each with its name for people and its type.
#define VN_KINDS(X)                                                               \
  X(SceneObject, "SceneObject", rt::Ref<rt::SceneObject>)                         \
  X(Int, "int", int32_t)                                                          \
  X(Float, "float", float)                                                        \
  X(String, "string", std::string)                                                \
  X(Transform, "Transform", rt::Ref<rt::Transform>)                               \
  X(RectTransform, "RectTransform", rt::Ref<rt::RectTransform>)                   \
  X(Bool, "bool", bool)                                                           \
  X(Texture, "Texture", rt::Ref<rt::Texture>)                                     \
  X(Texture2D, "Texture2D", rt::Ref<rt::Texture2D>)                               \
  X(Material, "Material", rt::Ref<rt::Material>)                                  \
  X(Sprite, "Sprite", rt::Ref<rt::Sprite>)                                        \
  X(Image, "Image", rt::Ref<rt::UIImage>)                                         \
  X(Color, "Color", rt::Color)                                                    \
  X(Animator, "Animator", rt::Ref<rt::Animator>)                                  \
  X(AudioClip, "AudioClip", rt::Ref<rt::AudioClip>)                               \
  X(Camera, "Camera", rt::Ref<rt::Camera>)                                        \
  X(Canvas, "Canvas", rt::Ref<rt::Canvas>)                                        \
  X(MeshRenderer, "MeshRenderer", rt::Ref<rt::MeshRenderer>)                      \
  X(SkinnedMeshRenderer, "SkinnedMeshRenderer", rt::Ref<rt::SkinnedMeshRenderer>) \
  X(Shader, "Shader", rt::Ref<rt::Shader>)                                        \
  X(Vector3, "Vector3", rt::Vector3)
// The holders that an entry has: those of the kinds, and three that no kind reads.
#define VN_ENTRY_HOLDERS(X) \
  VN_KINDS(X) X(Long, "", int64_t) X(Double, "", double) X(AnimationCurve, "", rt::AnimationCurve)
#define VN_HOLDERS(X) \
  VN_ENTRY_HOLDERS(X) \
  X(Vector2, "", rt::Vector2) X(TxtMesh_Text, "", rt::Ref<rt::Text>) X(TextAsset, "", rt::Ref<rt::TextAsset>)

enum class VnAutoSetMonoDataEnum : int32_t {
#define VN_ENUMERATOR(Kind, name, Type) Kind,
  VN_KINDS(VN_ENUMERATOR)
#undef VN_ENUMERATOR
};
RT_ENUM(VnAutoSetMonoDataEnum, SceneObject, Int, Float, String, Transform, RectTransform, Bool, Texture, Texture2D,
        Material, Sprite, Image, Color, Animator, AudioClip, Camera, Canvas, MeshRenderer, SkinnedMeshRenderer, Shader,
        Vector3)
// Single entries, lists, or both.
enum class VnAutoDataType : int32_t { 字段 = 0, 集合 = 1, 集合与字段 = 2 };
RT_ENUM(VnAutoDataType, 字段, 集合, 集合与字段)

// Authored values and lists of values that a scene's code reads and writes by name. A name counts only when it also
// stands in `LabelName` or `LabelNameList`; for others an error is logged.
//
//   LabelName: [lives]
//   LabelAllSceneObjects: [{Key: lives vnAutoSetMonoDataEnum: Int vnIntData: {Value: 3}}]
class VnAutoSetMonoData : public rt::Component {
  RT_OBJECT(VnAutoSetMonoData)

  template <class T>
  struct VnDataBase {
    explicit VnDataBase(T value = {}) : Value(std::move(value)) {}
    T Value;
  };
#define VN_HOLDER(Kind, name, T)          \
  struct Vn##Kind##Data : VnDataBase<T> { \
    RT_RECORD(Vn##Kind##Data)             \
    Vn##Kind##Data() {}                   \
    using VnDataBase::VnDataBase;         \
  };
  VN_HOLDERS(VN_HOLDER)
#undef VN_HOLDER

  // An element of a list. Only the holder of its kind matters, which is its list's where it says none.
  struct VnObjectDataTwo {
    RT_RECORD(VnObjectDataTwo)
    VnObjectDataTwo() : VnObjectDataTwo(VnAutoSetMonoDataEnum::SceneObject) {}
    explicit VnObjectDataTwo(VnAutoSetMonoDataEnum kind) : vnAutoSetMonoDataEnum(kind) {}
    std::string GetValueType() const;
    rt::Box GetValue() const;
    // Throws an InvalidCastException for a value of another type. None empties a reference or a text.
    void SetValue(const rt::Box& value);

    std::string tips;
    VnAutoSetMonoDataEnum vnAutoSetMonoDataEnum;
#define VN_MEMBER(Kind, name, T) Vn##Kind##Data vn##Kind##Data;
    VN_ENTRY_HOLDERS(VN_MEMBER)
#undef VN_MEMBER
  };
  struct VnObjectData : VnObjectDataTwo {
    RT_RECORD(VnObjectData)
    VnObjectData() {}
    explicit VnObjectData(std::string key) : Key(std::move(key)) {}
    std::string Key;
  };
  struct AutoListData {
    RT_RECORD(AutoListData)
    AutoListData() : VnAutoDataType() {}
    // Begins with one element.
    AutoListData(std::string Name, VnAutoSetMonoDataEnum kind)
        : ListName(std::move(Name)), VnAutoDataType(kind), VnObjectDataList{VnObjectDataTwo(kind)} {}
    // Another kind leaves one new element.
    void ResetDataType(VnAutoSetMonoDataEnum kind);

    std::string ListName, Tips;
    VnAutoSetMonoDataEnum VnAutoDataType;
    std::vector<VnObjectDataTwo> VnObjectDataList;
  };

  std::vector<VnObjectData> LabelAllSceneObjects;
  std::vector<AutoListData> LabellAllSceneObjectSList;
  std::vector<std::string> LabelName, LabelNameList;
  // Settings of the authors' tools.
  std::string AutoPaths, AutoClassName, AutoClassID;
  StoryPlus::VnAutoDataType VnAutoDataType = {};
  bool ShowTips = false;
  VnAutoSetMonoDataEnum VnAutoSetMonoDataEnumListSet = {};
  rt::Event<> DestoryAc;

  rt::Box GetValue(const std::string& name);
  void SetValue(const std::string& name, const rt::Box& value);
  void DeleValue(const std::string& name);
  std::optional<std::vector<rt::Box>> GetListValue(const std::string& name) const;
  // Throws an InvalidCastException when an element is no T.
  template <class T>
  std::optional<std::vector<T>> GetValueList(const std::string& name) const {
    const auto values = GetListValue(name);
    if (!values) return {};
    std::vector<T> converted;
    for (const rt::Box& value : *values) converted.push_back(value.Get<T>());
    return converted;
  }
  // Removes the single entries. The lists stay.
  void ClearnAllSceneObjects();

 protected:
  void OnDestroyed() override;

 private:
  VnObjectData* Find(const std::string& name, const char* complaint);
};

}  // namespace Kestrum::Nimbo::StoryPlus
