#pragma once
#include "engine/core/Enum.h"

namespace Kestrum::Zaziv::Natives {

// Events in a game's life, as the host app knows them.
enum class GameStatus {
  EngineStart = 0,
  GameLoaded = 1,
  GameStart = 2,
  IntoGame = 3,
  LeaveWelcomeScene = 4,
  BackToWelcomeScene = 5,
  GoBackToHomePage = 6,
  GameExit = 10,
  GameCompleted = 11,
  GameCompletedNExit = 12,
  GamePause = 13,
  GameAllowPause = 14,
  ExitSuccess = 100,
  OnBackPress = 200,
  Error = 404,
  PackError = 405
};
RT_ENUM(GameStatus, EngineStart, GameLoaded, GameStart, IntoGame, LeaveWelcomeScene, BackToWelcomeScene,
        GoBackToHomePage, GameExit, GameCompleted, GameCompletedNExit, GamePause, GameAllowPause, ExitSuccess,
        OnBackPress, Error, PackError)

enum class EmbedGameStatus {
  EngineStart = 0,
  GameLoaded = 1,
  GameStart = 2,
  IntoGame = 3,
  LeaveWelcomeScene = 4,
  BackToWelcomeScene = 5,
  GoBackToHomePage = 6,
  GameExit = 10,
  GameCompleted = 11,
  ExitSuccess = 100
};
RT_ENUM(EmbedGameStatus, EngineStart, GameLoaded, GameStart, IntoGame, LeaveWelcomeScene, BackToWelcomeScene,
        GoBackToHomePage, GameExit, GameCompleted, ExitSuccess)

}  // namespace Kestrum::Zaziv::Natives
