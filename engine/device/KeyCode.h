#pragma once
#include <cstdint>

#include "engine/core/Enum.h"

namespace rt {

// Keys of a keyboard and of the phone. The numbers stand in saved records and never change: a key that types an ASCII
// character has its (lower-case) code, the others follow from 256 on.
enum class KeyCode : int32_t {
  None = 0, Backspace = 8, Tab = 9, Return = 13, Escape = 27 /* also the phone's back key */, Space = 32, Quote = 39,
  Comma = 44, Minus = 45, Period = 46, Slash = 47,
  Alpha0 = 48, Alpha1, Alpha2, Alpha3, Alpha4, Alpha5, Alpha6, Alpha7, Alpha8, Alpha9,
  Semicolon = 59, Equals = 61, LeftBracket = 91, Backslash = 92, RightBracket = 93, BackQuote = 96,
  A = 97, B, C, D, E, F, G, H, I, J, K, L, M, N, O, P, Q, R, S, T, U, V, W, X, Y, Z,
  Delete = 127,
  UpArrow = 256, DownArrow, LeftArrow, RightArrow, Insert, Home, End, PageUp, PageDown,
  LeftShift, RightShift, LeftControl, RightControl, LeftAlt, RightAlt, Menu,
  F1 = 288, F2, F3, F4, F5, F6, F7, F8, F9, F10, F11, F12
};
RT_ENUM(KeyCode, None, Backspace, Tab, Return, Escape, Space, Quote, Comma, Minus, Period, Slash, Alpha0, Alpha1,
        Alpha2, Alpha3, Alpha4, Alpha5, Alpha6, Alpha7, Alpha8, Alpha9, Semicolon, Equals, LeftBracket, Backslash,
        RightBracket, BackQuote, A, B, C, D, E, F, G, H, I, J, K, L, M, N, O, P, Q, R, S, T, U, V, W, X, Y, Z, Delete,
        UpArrow, DownArrow, LeftArrow, RightArrow, Insert, Home, End, PageUp, PageDown, LeftShift, RightShift,
        LeftControl, RightControl, LeftAlt, RightAlt, Menu, F1, F2, F3, F4, F5, F6, F7, F8, F9, F10, F11, F12)

}  // namespace rt
