#pragma once
// The classes of one kind of variable. The kinds are shared out between two files, so that they compile side by side.
#include "scripting/quilox/variables/Definitions.h"

#define DEFINE_FORM(Name, T)      \
  QUILLFOX_DEFINE_VARIABLE(T)     \
  template class BasicRefType<T>; \
  QUILLFOX_REGISTER(BasicRefType<T>)
#define DEFINE_SIZED(T) template const rt::Type& SizedVariableReference<T>::StaticType();
#define DEFINE_KIND(Kind, T) QUILLFOX_FORMS(DEFINE_FORM, Kind, T)
#define DEFINE_SIZED_FORMS(Kind, T) \
  DEFINE_SIZED(rt::Ref<List<T>>)    \
  DEFINE_SIZED(rt::Ref<StringKeyMap##Kind>) DEFINE_SIZED(rt::Ref<StringKeyMap##Kind##List>)
