#pragma once
#include <string>

#include "foundation/union/natives/GameStatus.h"

namespace Kestrum::Zaziv::Natives {

// Tells the host app where the game is. An error of the host reaches the caller.
class GameStatusSender {
 public:
  static void SendRawMessage(const std::string& msg);
  static void SendGameStatus(GameStatus status);
  static void SendGameStatus(EmbedGameStatus status);
  // The number alone; the data stays here.
  static void SendGameStatusDebug(GameStatus status, const std::string& data);

  static void GameStarted();
  static void LeaveWelcomeScene() { SendGameStatus(GameStatus::IntoGame); }
  static void RemoveWelcomeOverlay() { SendGameStatus(GameStatus::LeaveWelcomeScene); }
  static void ShowWelcomeOverlay() { SendGameStatus(GameStatus::BackToWelcomeScene); }
  static void EnterWelcomeScene() { SendGameStatus(GameStatus::GoBackToHomePage); }
  static void RequestExit() { SendGameStatus(GameStatus::GameExit); }
  static void ExitComplete() { SendGameStatus(GameStatus::ExitSuccess); }

  static inline bool IsGameStarted = false;
};

}  // namespace Kestrum::Zaziv::Natives
