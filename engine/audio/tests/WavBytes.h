#pragma once
#include <cstdint>
#include <cstring>
#include <string>

namespace test {

// A WAV file with so many moments of silence, 8,000 a second, in two channels.
inline std::string WavBytes(uint32_t moments) {
  std::string data(moments * 4, '\0');
  std::string wav = "RIFF";
  auto put = [&wav](auto number) { wav.append(reinterpret_cast<const char*>(&number), sizeof number); };
  put(static_cast<uint32_t>(36 + data.size()));
  wav += "WAVEfmt ";
  put(uint32_t{16});
  put(uint16_t{1});
  put(uint16_t{2});
  put(uint32_t{8000});
  put(uint32_t{32000});
  put(uint16_t{4});
  put(uint16_t{16});
  wav += "data";
  put(static_cast<uint32_t>(data.size()));
  return wav + data;
}

}  // namespace test
