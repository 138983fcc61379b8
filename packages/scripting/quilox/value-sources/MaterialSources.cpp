/*
 * Holds the shader check that material sources run at their first use, and describes the source
 * classes to the type system.
 */
#include "scripting/quilox/value-sources/MaterialSources.h"

#include "scripting/quilox/core/DLog.h"

namespace Quillfox {

void WarnIfMissing(const rt::Material& material, const std::string& property) {
  const rt::Ref<rt::Shader>& shader = material.GetShader();
  // A material without a shader gives no warning.
  if (shader && !material.HasProperty(property))
    DLog::LogWarning("The shader " + shader->GetName() + " has no property \"" + property + "\".");
}

}  // namespace Quillfox

// Accessor must be taken because each table row passes three values.
#define DESCRIBE(Name, T, Accessor)                                                                \
  RT_CLASS(Quillfox::RenderMaterial##Name##RefType, RT_BASES(Quillfox::RenderMaterialRefType<T>)); \
  RT_CLASS(Quillfox::SharedMaterial##Name##RefType, RT_BASES(Quillfox::SharedMaterialRefType<T>));
QUILLFOX_MATERIAL_PROPERTIES(DESCRIBE)
