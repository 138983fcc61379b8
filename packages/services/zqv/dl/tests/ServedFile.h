#pragma once
#include <gtest/gtest.h>

#include <random>
#include <thread>

#include "engine/crypto/Hash.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"
#include "tests/support/HttpServer.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestLoop.h"

namespace test {

// A server with one file of a million bytes, "/big", and a place to download it to.
class ServedFile : public testing::Test {
 protected:
  using Texts = std::vector<std::string>;

  ServedFile() {
    std::mt19937 random(1);
    for (char& c : content) c = static_cast<char>(random());
    CutTo(content.size());
  }
  // Makes the file shorter, for tests that download it many times.
  void CutTo(size_t size) {
    content.resize(size);
    md5 = rt::ToHex(rt::Hash::Of(rt::HashKind::Md5, content));
    Serve();
  }

  // Answers as it should, but for this fault of every GET. The question for the size is answered soundly.
  void Serve(rt::LocalFault fault = {}) {
    server.Behave();
    server.ForgetRequests();
    server.Answer("/big", rt::LocalAnswer{.body = content});
    server.Misbehave("/big", fault);
    server.Misbehave("/big", {}, 1);
  }
  // Runs frames by the real clock, so that polls and time-outs come while a transfer hangs.
  template <class F>
  [[nodiscard]] bool RunUntil(F&& isOver) {
    for (int i = 0; i < 10000 && !isOver(); ++i) {
      std::this_thread::sleep_for(std::chrono::milliseconds(2));
      loop.Step(0.002);
    }
    return isOver();
  }
  int64_t SizeOnDisk() const { return rt::File::Exists(path) ? rt::File::GetSize(path) : 0; }
  // Whether the file is there, and nothing beside it.
  bool HasArrived() const { return GetNames() == Texts{"big"} && rt::File::ReadAllText(path) == content; }
  Texts GetNames() const {
    Texts names;
    if (!rt::Directory::Exists(folder / "client")) return names;
    for (auto& file : rt::Directory::GetFiles(folder / "client")) names.push_back(rt::Path::GetFileName(file));
    return names;
  }
  Texts GetRanges() const {
    Texts ranges;
    for (auto& request : server.GetRequests("/big")) {
      if (request.method == "GET") ranges.push_back(request.headers.Get("Range").value_or("all"));
    }
    std::ranges::sort(ranges);
    return ranges;
  }

  rt::LogCapture log;
  TempFolder folder;
  rt::TestLoop loop;
  HttpServer server;
  std::string content = std::string(1'000'000, '\0');
  std::string md5;
  const std::string url = server.GetUrl("/big");
  const std::string path = folder / "client/big";
};

}  // namespace test
