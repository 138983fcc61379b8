#include "scripting/quilox/value-sources/MaterialSources.h"

#define DESCRIBE(Name, T, Accessor)                                                                \
  RT_CLASS(Quillfox::RenderMaterial##Name##RefType, RT_BASES(Quillfox::RenderMaterialRefType<T>)); \
  RT_CLASS(Quillfox::SharedMaterial##Name##RefType, RT_BASES(Quillfox::SharedMaterialRefType<T>));
QUILLFOX_MATERIAL_PROPERTIES(DESCRIBE)
