#pragma once

// Names that games share. The system itself makes no use of them.
namespace Quillfox::Architecture {

class BasicGameStates {
 public:
  static constexpr const char* PLAYING = "playing";
  static constexpr const char* NOT_INTERACTABLE = "not_interactable";
  static constexpr const char* PAUSE_MENU = "pause_menu";
};

}  // namespace Quillfox::Architecture

namespace Quillfox::Lib::DragAndDrop {

class DropTarget {};

}  // namespace Quillfox::Lib::DragAndDrop
