#pragma once
#include "rendering/corvane/image-processing/ImageProcessor.h"

namespace Corvane::Rendering {

// The effects of a camera, as an asset that several cameras can share. Types are compared exactly.
//
//   auto group = rt::DataAsset::Create<ImageProcessorGroup>();
//   group->CreateProcessor<Vignette>()->SetIntensity(0.3f);
//   camera->SetPostProcessing(group);
class ImageProcessorGroup final : public rt::DataAsset {
  RT_OBJECT(ImageProcessorGroup)
  // Adds a kind of effect to those that groups can make. Throws ArgumentException for one that is there.
  template <std::derived_from<ImageProcessor> T>
  static void Register() {
    Register(T::StaticType());
  }
  // Returns the kinds in the order of their registration, the library's own first.
  static std::vector<const rt::Type*> GetAllTypes();

  const std::vector<rt::Ref<ImageProcessor>>& GetProcessors() const { return m_Processors; }
  bool HasProcessor(const rt::Type& type) const { return bool(GetProcessor(type)); }
  // Appends a new effect. Returns none when the group has one of that type, or the type is not registered.
  rt::Ref<ImageProcessor> CreateProcessor(const rt::Type& type);
  template <class T>
  rt::Ref<T> CreateProcessor() {
    return rt::Cast<T>(CreateProcessor(T::StaticType()));
  }
  rt::Ref<ImageProcessor> GetProcessor(const rt::Type& type) const;
  template <class T>
  rt::Ref<T> GetProcessor() const {
    return rt::Cast<T>(GetProcessor(T::StaticType()));
  }
  void Remove(const rt::Type& type);

 private:
  static void Register(const rt::Type& type);
  std::vector<rt::Ref<ImageProcessor>> m_Processors;
};

}  // namespace Corvane::Rendering
