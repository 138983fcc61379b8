#pragma once
#include <string>

#include "engine/core/Disposable.h"

namespace App::Main {

// Knows texts by key and language. Without a language it chooses one.
class ILocalizable : public virtual rt::IDisposable {
 public:
  RT_INTERFACE(ILocalizable)
  virtual const std::string& GetDebugName() const = 0;
  virtual std::string GetText(const std::string& id, const std::string& language) = 0;
};

// Holds the texts of the running game.
class LocalizationManager {
 public:
  static const rt::Ref<ILocalizable>& GetCurrent();
  // Makes `localizable` the source of texts. An earlier source is replaced without being told.
  static void Init(rt::Ref<ILocalizable> localizable);
  static void SetCurrent(rt::Ref<ILocalizable> localizable) { Init(std::move(localizable)); }
  // Disposes the source, and forgets it.
  static void ClearUp();
  // Returns the running game's text with this id, or an empty string while no game runs.
  static std::string GetText(const std::string& id, const std::string& language = {});
};

}  // namespace App::Main
