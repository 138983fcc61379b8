/*
 * Wraps a function as a sub-app stage handler, so that code interested in one stage needs no
 * handler class of its own.
 */
#pragma once
#include "sub-apps/sub-app-system/launching/SubApp.h"

namespace App::Main {

// Calls a function when any sub-app reaches the stage.
class StageAction : public rt::Object, public ::Kestrum::Nimbo::SubAppSys::ISubAppStageHandler {
  using SubApp = ::Kestrum::Nimbo::SubAppSys::SubApp;
  using Stage = ::Kestrum::Nimbo::SubAppSys::SubAppStageValue;
  using Call = rt::Action<const rt::Ref<SubApp>&>;

  RT_LOCAL_OBJECT(StageAction, ::Kestrum::Nimbo::SubAppSys::ISubAppStageHandler)
  StageAction(Stage stage, Call call) : _stage(stage), _call(std::move(call)) {}
  Stage GetStage() const override { return _stage; }
  void Handle(const rt::Ref<SubApp>& subApp) override { _call(subApp); }

 private:
  // Fixed at construction, so GetStage() gives the same answer throughout the handler's life.
  const Stage _stage;
  const Call _call;
};

}  // namespace App::Main
