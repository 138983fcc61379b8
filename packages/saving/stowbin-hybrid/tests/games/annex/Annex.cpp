// A game that adds a record of its own to a union of the platform, and has a union of its own inside it.
#pragma GCC visibility push(default)
#include "saving/stowbin-hybrid/tests/Records.h"
#pragma GCC visibility pop
#include "saving/stowbin-hybrid/UnloadableUnionFormatter.h"

namespace Hotfix_annex {

using Stowbin::Hybrid::IUnloadableUnionLoader;

class Prop : public rt::Object {
  RT_OBJECT(Prop)
  int16_t weight = 2;
};

class Juggle : public rt::Object, public Sample::IPart {
  RT_OBJECT(Juggle)
  std::vector<rt::Ref<Prop>> props = {rt::New<Prop>()};
};

class Loader : public rt::Object, public IUnloadableUnionLoader {
  RT_LOCAL_OBJECT(Loader, IUnloadableUnionLoader)
  void RegisterTypes() override { _parts.RegisterTypes(7, {{300, &Juggle::StaticType()}}); }
  void UnRegisterTypes() override { _parts.UnRegisterTypes(7); }

 private:
  Stowbin::Hybrid::UnloadableUnionFormatterOf<Sample::IPart> _parts;
};

class AppBehaviour : public rt::Object {
  RT_OBJECT(AppBehaviour)
  void AddLoader() { Stowbin::Hybrid::UnloadableUnionFormatter::AddLoader(rt::New<Loader>()); }
  void AddWithoutLoader() { rt::New<Loader>()->RegisterTypes(); }
};

RT_CLASS(Prop, RT_MARK(Stowbin::ClosedUnion), STOWBIN_RECORD, STOWBIN_TAG(Prop, 9), STOWBIN_FIELD(0, weight));
RT_CLASS(Juggle, RT_BASES(Sample::IPart), STOWBIN_RECORD, STOWBIN_FIELD(0, props));
RT_CLASS(AppBehaviour, RT_METHOD(AddLoader), RT_METHOD(AddWithoutLoader));

}  // namespace Hotfix_annex
