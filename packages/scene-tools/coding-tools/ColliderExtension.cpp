#include "scene-tools/coding-tools/ColliderExtension.h"

#include "engine/core/Describe.h"

#define FAMILY(Name, Setter, Receiver, On, Contact) \
  RT_CLASS(Kestrum::CodingTools::Name, RT_BASES(rt::Behaviour, Receiver));
CONTACT_FAMILIES(FAMILY)
