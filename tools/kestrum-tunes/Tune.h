#pragma once
#include "engine/audio/AudioClip.h"

namespace tunes {

// Plays a tune that is written as text. Each line of notes is a part, and all parts begin together:
//
//   # A remark.
//   step 0.25                     seconds from one note to the next, for the parts below
//   loop                          what still rings at the end is heard at the beginning
//   bell 0.2  C5 E5 . G5+C6       instrument, loudness, notes; "." is a rest, "+" joins a chord
//   chirp 0.3 C5>F#5              a note that slides
//
// The instruments are bell, pad, chirp, wood and frog. An InvalidDataException names the line that makes no sense.
rt::Sound Play(const std::string& text, const std::string& name);

}  // namespace tunes
