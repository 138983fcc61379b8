/*
 * Keeps the list of effect kinds and makes, finds and removes a group's effects by type. The list
 * is the built-in kinds plus the names added through Register, and all groups share it.
 * CreateProcessor consults it, so any other kind has to be registered before a group can make it.
 */
#include "rendering/corvane/image-processing/ImageProcessorGroup.h"

#include "engine/core/ModuleRelease.h"
#include "engine/core/StateReset.h"
#include "rendering/corvane/image-processing/effects/AntiAliasing.h"
#include "rendering/corvane/image-processing/effects/Bloom.h"
#include "rendering/corvane/image-processing/effects/Blurs.h"
#include "rendering/corvane/image-processing/effects/ColorTone.h"
#include "rendering/corvane/image-processing/effects/LensEffects.h"

namespace Corvane::Rendering {

RT_CLASS(ImageProcessorGroup, RT_BASES(rt::DataAsset), RT_FIELD(m_Processors));

namespace {

// The full names of the kinds that others have registered.
std::vector<std::string> m_ProcessorCreators;
const rt::StateReset reset(rt::Until::ProcessEnds, [] { m_ProcessorCreators.clear(); });
// Drops the names whose type the given module holds, so that GetAllTypes no longer looks them up.
const rt::ModuleRelease release([](const rt::Module& module) {
  std::erase_if(m_ProcessorCreators, [&](const std::string& name) { return module.FindType(name); });
});

// Types are compared by address, so this relies on one Type object standing for each type.
bool IsRegistered(const rt::Type& type) { return std::ranges::count(ImageProcessorGroup::GetAllTypes(), &type); }

}  // namespace

std::vector<const rt::Type*> ImageProcessorGroup::GetAllTypes() {
  std::vector types{&Bloom::StaticType(),
                    &GaussianBlur::StaticType(),
                    &Vignette::StaticType(),
                    &ColorTone::StaticType(),
                    &FastApproximateAntiAliasing::StaticType(),
                    &SubpixelMorphologicalAntialiasing::StaticType(),
                    &TemporaryAntiAliasing::StaticType(),
                    &ChromaticAberration::StaticType(),
                    &DepthOfField::StaticType(),
                    &MotionBlur::StaticType(),
                    &RadialBlur::StaticType()};
  // Names are looked up anew at each call, and one that finds no type is passed over. Keeping
  // names means that no type pointer is held between calls.
  for (const std::string& name : m_ProcessorCreators) {
    if (const rt::Type* type = rt::Type::Find(name)) types.push_back(type);
  }
  return types;
}

void ImageProcessorGroup::Register(const rt::Type& type) {
  const std::string name(type.GetFullName());
  // Thrown before the list changes, and for the built-in kinds too.
  if (IsRegistered(type)) throw rt::ArgumentException("The effect " + name + " is registered already.");
  m_ProcessorCreators.push_back(name);
}

rt::Ref<ImageProcessor> ImageProcessorGroup::CreateProcessor(const rt::Type& type) {
  if (HasProcessor(type) || !IsRegistered(type)) return nullptr;
  return m_Processors.emplace_back(rt::Cast<ImageProcessor>(Create(type)));
}

rt::Ref<ImageProcessor> ImageProcessorGroup::GetProcessor(const rt::Type& type) const {
  // Empty entries in the list are stepped over.
  auto found = std::ranges::find_if(m_Processors, [&](auto& each) { return each && &each->GetType() == &type; });
  return found == m_Processors.end() ? nullptr : *found;
}

void ImageProcessorGroup::Remove(const rt::Type& type) {
  // A type the group lacks changes nothing, and the others keep their order.
  if (auto processor = GetProcessor(type)) m_Processors.erase(std::ranges::find(m_Processors, processor));
}

}  // namespace Corvane::Rendering
