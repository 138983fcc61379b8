#pragma once
#include "engine/core/Describe.h"
#include "engine/render/Renderer.h"
#include "scripting/quilox/variables/VariableRef.h"

// Value sources over a property of a material. Each line of the table gives two classes: RenderMaterialColorRefType for
// the material of a renderer, and SharedMaterialColorRefType for a material asset, which all its users share.
#define QUILLFOX_MATERIAL_PROPERTIES(X)        \
  X(Color, rt::Color, Color)                   \
  X(Float, float, Float)                       \
  X(TextureOffset, rt::Vector2, TextureOffset) \
  X(TextureScale, rt::Vector2, TextureScale)   \
  X(Vector4, rt::Vector4, Vector)

namespace Quillfox {

// Warns of a property that the material's shader does not have: what is written there shows nowhere.
void WarnIfMissing(const rt::Material& material, const std::string& property);

// A missing material is a VariableInvalidException, and so is a write to a read-only source.
template <class T>
class MaterialRefType : public IReferenceTypeOf<T> {
 public:
  T GetValue() final { return Read(*RequireMaterial()); }
  bool SetValue(const T& value) final {
    if (isReadOnly) throw VariableInvalidException("the material property " + propertyName + " is read-only");
    rt::Ref<rt::Material> material = RequireMaterial();
    if (SameValue(Read(*material), value)) return false;
    Write(*material, value);
    this->NotifyValueChanged();
    return true;
  }
  bool GetIsValid() const final { return !propertyName.empty() && FindMaterial(false); }
  bool GetIsReadOnly() const final { return isReadOnly; }
  bool GetReadOnlyChangable() const final { return true; }

  std::string propertyName;
  bool isReadOnly = false;
  RT_TEMPLATE_OBJECT(MaterialRefType, RT_BASES(IReferenceTypeOf<T>), RT_FIELD(propertyName), RT_FIELD(isReadOnly))

 private:
  // Without `toUse` it only asks whether there is one, and no material is copied for a renderer.
  virtual rt::Ref<rt::Material> FindMaterial(bool toUse) const = 0;
  virtual T Read(const rt::Material& material) const = 0;
  virtual void Write(rt::Material& material, const T& value) const = 0;
  rt::Ref<rt::Material> RequireMaterial() const {
    if (!GetIsValid()) throw VariableInvalidException("there is no material with a property \"" + propertyName + "\"");
    rt::Ref<rt::Material> material = FindMaterial(true);
    if (!std::exchange(_isChecked, true)) WarnIfMissing(*material, propertyName);
    return material;
  }
  mutable bool _isChecked = false;
};

template <class T>
class RenderMaterialRefType : public MaterialRefType<T> {
 public:
  rt::Ref<rt::Renderer> renderer;
  int materialIndex = 0;
  bool useSharedMaterial = false;  // otherwise the renderer gets a copy of its own at the first use
  RT_TEMPLATE_OBJECT(RenderMaterialRefType, RT_BASES(MaterialRefType<T>), RT_FIELD(renderer), RT_FIELD(materialIndex),
                     RT_FIELD(useSharedMaterial))

 private:
  rt::Ref<rt::Material> FindMaterial(bool toUse) const final {
    if (!renderer) return nullptr;
    const auto& materials = toUse && !useSharedMaterial ? renderer->GetMaterials() : renderer->GetSharedMaterials();
    return size_t(materialIndex) < materials.size() ? materials[materialIndex] : nullptr;
  }
};

template <class T>
class SharedMaterialRefType : public MaterialRefType<T> {
 public:
  rt::Ref<rt::Material> material;
  RT_TEMPLATE_OBJECT(SharedMaterialRefType, RT_BASES(MaterialRefType<T>), RT_FIELD(material))

 private:
  rt::Ref<rt::Material> FindMaterial(bool) const final { return material; }
};

#define QUILLFOX_MATERIAL_SOURCE(Name, Base, T, Accessor)                                                  \
  class Name : public Base<T> {                                                                            \
    RT_OBJECT(Name)                                                                                        \
   private:                                                                                                \
    T Read(const rt::Material& from) const override { return from.Get##Accessor(propertyName); }           \
    void Write(rt::Material& to, const T& value) const override { to.Set##Accessor(propertyName, value); } \
  };
#define QUILLFOX_MATERIAL_SOURCES(Name, T, Accessor)                                          \
  QUILLFOX_MATERIAL_SOURCE(RenderMaterial##Name##RefType, RenderMaterialRefType, T, Accessor) \
  QUILLFOX_MATERIAL_SOURCE(SharedMaterial##Name##RefType, SharedMaterialRefType, T, Accessor)
QUILLFOX_MATERIAL_PROPERTIES(QUILLFOX_MATERIAL_SOURCES)
#undef QUILLFOX_MATERIAL_SOURCES
#undef QUILLFOX_MATERIAL_SOURCE

}  // namespace Quillfox
