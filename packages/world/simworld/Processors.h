#pragma once
#include <unordered_map>

#include "engine/core/Exception.h"
#include "engine/core/Type.h"
#include "foundation/plainkit/Destroyable.h"
#include "world/simworld/Fwd.h"

// The world-wide services: at most one of a type, found by type from anywhere, disposed when the world is torn down.
//
//   class QuestProcessor : public SingletonProcessor<QuestProcessor> { RT_OBJECT(QuestProcessor) ... };
//   SimWorldMan::RegisterProcessor<QuestProcessor>();
//   QuestProcessor::GetInstance()->Start();
namespace Kestrum::Nimbo::SimWorld {

class IProcessor : public virtual Plainkit::IDestroyable {
  RT_INTERFACE(IProcessor)
};

// On a class, for authoring tools: names a processor that it needs.
extern const rt::Tag EnsureProcessorAttribute;

// A processor that its class can be asked for.
template <class T>
class SingletonProcessor : public Plainkit::Destroyable, public virtual IProcessor {
 public:
  RT_LOCAL_OBJECT(SingletonProcessor, Plainkit::Destroyable, IProcessor)
  // NullReferenceException with the class's name when there is none.
  static rt::Ref<T> GetInstance() {
    if (!_instance) throw rt::NullReferenceException(std::string(T::StaticType().GetFullName()));
    return rt::Ref<T>(_instance);
  }
  static rt::Ref<T> GetInstanceMaybe() { return rt::Ref<T>(_instance); }

  virtual void OnStageStateChanged(rt::Ref<SimWorldStage>) {}

 protected:
  SingletonProcessor() { _instance = static_cast<T*>(this); }
  ~SingletonProcessor() override {
    if (_instance == this) _instance = nullptr;
  }
  // Derived classes do their own part and call this.
  void OnDispose() override { _instance = nullptr; }

 private:
  static inline T* _instance = nullptr;  // a later object takes the place of an earlier one
};

// Hands each configuration record to the unit that serves its exact class. The constructor of T fills the table.
template <class T, class TSubUnit>
class BaseCentralProcessor : public SingletonProcessor<T> {
 public:
  RT_LOCAL_OBJECT(BaseCentralProcessor, SingletonProcessor<T>)

 protected:
  // Returns none for a class without a unit, also where a base class has one.
  rt::Ref<TSubUnit> FindUnit(const rt::Type& recordType) const {
    auto found = _unitDict.find(&recordType);
    return found == _unitDict.end() ? nullptr : found->second;
  }
  template <class TRecord>
  void InstallUnit(rt::Ref<TSubUnit> unit) {
    _unitDict.emplace(&TRecord::StaticType(), std::move(unit));
  }

  std::unordered_map<const rt::Type*, rt::Ref<TSubUnit>> _unitDict;
};

// Takes units for the records of games.
template <class TSubUnit>
class ICentralProcessorModdable : public virtual rt::Interface {
 public:
  // InvalidOperationException for a class that has a unit.
  virtual void AddUnit(const rt::Type& recordType, rt::Ref<TSubUnit> unit) = 0;
  // Does nothing for a class without a unit.
  virtual void RemoveUnit(const rt::Type& recordType) = 0;
};

template <class T, class TSubUnit>
class BaseCentralProcessorModdable : public BaseCentralProcessor<T, TSubUnit>,
                                     public virtual ICentralProcessorModdable<TSubUnit> {
 public:
  RT_LOCAL_OBJECT(BaseCentralProcessorModdable, BaseCentralProcessor<T, TSubUnit>)
  void AddUnit(const rt::Type& recordType, rt::Ref<TSubUnit> unit) override {
    if (!this->_unitDict.emplace(&recordType, std::move(unit)).second)
      throw rt::InvalidOperationException(
          "Unit already exists with the same key: " + std::string(recordType.GetFullName()) + ".");
  }
  void RemoveUnit(const rt::Type& recordType) override { this->_unitDict.erase(&recordType); }
};

}  // namespace Kestrum::Nimbo::SimWorld
