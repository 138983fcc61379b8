#pragma once
#include <string>

#include "engine/core/Disposable.h"

namespace Kestrum::Nimbo::SimWorld::Quests {

// The store of the completed quests.
class IQuestSerializer : public virtual rt::IDisposable {
  RT_INTERFACE(IQuestSerializer)
  // Opens the store of that name, and makes it where there is none. Throws when not even a backup can be read.
  static rt::Ref<IQuestSerializer> Open(const std::string& id);

  virtual bool Check(const std::string& graphId, const std::string& questId) const = 0;
  // ArgumentNullException for an empty id.
  virtual void Set(const std::string& graphId, const std::string& questId) = 0;
  virtual void Remove(const std::string& graphId, const std::string& questId) = 0;
  virtual void Clear(const std::string& graphId) = 0;
  virtual void Clear() = 0;
};

}  // namespace Kestrum::Nimbo::SimWorld::Quests
