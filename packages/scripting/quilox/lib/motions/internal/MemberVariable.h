#pragma once
#include "scripting/quilox/value-sources/MemberSources.h"

namespace Quillfox::Lib {

// Makes a variable that stands for the named member of whatever `owner` holds at the moment.
template <class Source, class T = decltype(std::declval<Source>().GetValue())>
rt::Ref<VariableRef<T>> MemberVariable(rt::Ref<VariableReferenceBase> owner, const char* member) {
  auto source = rt::New<Source>();
  source->variable = std::move(owner);
  source->propertyName = member;
  return rt::New<VariableRef<T>>(source);
}

}  // namespace Quillfox::Lib
