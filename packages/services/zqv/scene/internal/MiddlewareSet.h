#pragma once
#include "engine/core/ModuleRelease.h"
#include "services/zqv/scene/Scene.h"

namespace ZQV::Impl::Scene {

// Middlewares in the order of adding, each of them once.
class MiddlewareSet {
 public:
  using Middleware = rt::Ref<::ZQV::Scene::ISwitchSceneMiddleware>;
  static bool IsMiddleware(const rt::Type& type) {
    return type.IsSubclassOf(::ZQV::Scene::ISwitchSceneMiddleware::StaticType());
  }

  void Add(const Middleware& middleware) {
    if (middleware && std::ranges::find(_items, middleware) == _items.end()) _items.push_back(middleware);
  }
  // Removes the middlewares of the class and of the classes derived from it.
  void Remove(const rt::Type& type) {
    std::erase_if(_items, [&](const Middleware& item) { return item->AsObject().GetType().IsSubclassOf(type); });
  }
  void LetGoOf(const rt::Module& module) { rt::TakeOut(_items, rt::IsOf(module)); }
  void Clear() { _items.clear(); }
  const std::vector<Middleware>& GetItems() const { return _items; }

 private:
  std::vector<Middleware> _items;
};

}  // namespace ZQV::Impl::Scene
