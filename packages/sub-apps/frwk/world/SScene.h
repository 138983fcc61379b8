#pragma once
#include "sub-apps/frwk/objects/SObject.h"

namespace Ferrowick {

class FRWKCoroutine;
class FRWKTime;
class SArea;
class SEntity;
class SignalMan;

// The base of games' scene classes. It has a time of its own and keeps its entities in areas, the first of which is
// always there:
//
//   class Hall : public Ferrowick::SScene { RT_OBJECT(Hall)  void Awaken() override { AddEntity("lamp"); } };
class SScene : public SObject {
  RT_OBJECT(SScene)
 public:
  static rt::Ref<SScene> GetCurrent();

  bool GetIsReady() const { return _isReady; }
  const rt::Ref<FRWKTime>& GetTime() const { return _time; }
  // Both are made when they are first asked for.
  const rt::Ref<SignalMan>& GetSignalMan();
  const rt::Ref<FRWKCoroutine>& GetCoroutine();

  // Adds an empty area and returns it. Returns null and logs an error when the scene has an area of that name.
  rt::Ref<SArea> AddArea(const std::string& name);
  void AddArea(const rt::Ref<SArea>& a);
  rt::Ref<SArea> GetArea(const std::string& name);
  rt::Ref<SArea> GetOrCreateArea(const std::string& name);
  // Ends the area, with `force` also one that has entities. The default area stays.
  void RemoveArea(const std::string& name, bool force);
  // Takes a destroyed area out of the list.
  void RemoveArea(const rt::Ref<SArea>& a);

  // Into the default area when none is named; an area that does not exist yet is made.
  rt::Ref<SEntity> AddEntity(const std::string& id, const std::string& areaName = {});
  void AddEntity(const rt::Ref<SEntity>& entity);

 protected:
  SScene();
  ~SScene() override;
  // What the scene holds ends with it also when the game's own hooks fail.
  void CallHooks(Hooks hooks) override;
  void AfterOnPrepareDispose() override;
  void AfterOnDispose() override;
  void OnDispose() override {}
  // Sets the scene up.
  virtual void Awaken() {}
  // Tells the app that the scene can be seen. Scenes that clear _autoReady in their constructor call it themselves.
  void Ready(const std::string& appId);
  void Ready() {}

  bool _autoReady = true;

 private:
  friend class SWorld;
  void Assemble(const std::string& appId);
  bool HasArea(const std::string& name) const;

  std::vector<rt::Ref<SArea>> _areas;
  rt::Ref<SignalMan> _signalMan;
  rt::Ref<FRWKCoroutine> _coroutine;
  bool _isReady = false;
  rt::Ref<FRWKTime> _time;
};

}  // namespace Ferrowick
