#include <signal.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <random>
#include <thread>

#include "engine/core/text/Text.h"
#include "engine/device/AndroidDevice.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/lua/LuaEnvironment.h"
#include "games-2d/network/HostData.h"
#include "games-2d/network/WebDavClient.h"
#include "games-2d/network/WebSocket.h"
#include "stand-ins/LocalServer.h"
#include "stand-ins/ScriptedHost.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestLoop.h"

extern char** environ;

namespace Kestrum::Modules {
namespace {

using WebDav::WebDavClient;

// A server of another maker, as a process that ends with the test.
class Server {
 public:
  explicit Server(std::vector<std::string> words) {
    std::vector<char*> arguments;
    for (std::string& word : words) arguments.push_back(word.data());
    arguments.push_back(nullptr);
    if (posix_spawnp(&_process, arguments[0], nullptr, nullptr, arguments.data(), environ) != 0) _process = 0;
  }
  ~Server() {
    if (!_process) return;
    kill(_process, SIGTERM);
    waitpid(_process, nullptr, 0);
  }
  // Returns the port that the server has written into a file, 0 after ten seconds without.
  static int AwaitPort(const std::string& file) {
    for (int i = 0; i < 1000; ++i) {
      if (rt::File::Exists(file))
        if (const std::string text = rt::File::ReadAllText(file); text.ends_with('\n')) return std::stoi(text);
      std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
    return 0;
  }

 private:
  pid_t _process = 0;
};

class NetworkTest : public testing::Test {
 protected:
  // Runs frames while the clock of the world goes on too.
  template <class F>
  bool Await(F&& isOver) {
    for (int i = 0; i < 2000 && !isOver(); ++i) {
      std::this_thread::sleep_for(std::chrono::milliseconds(5));
      loop.Step(0);
    }
    return isOver();
  }
  // Starts a program for Debian's own Python.
  Server StartPython(const std::string& program) {
    const std::string path = folder.GetPath() + "/server.py";
    rt::File::WriteAllText(path, program);
    return Server({"/usr/bin/python3", path, folder.GetPath()});
  }

  test::TempFolder folder;
  rt::TestLoop loop;
  rt::LogCapture log;
};

constexpr const char* kEcho = R"(
import asyncio, os, sys, time, websockets
async def echo(socket, path):
    await socket.send(path + " " + socket.request_headers.get("X-Game", ""))
    try:
        async for message in socket:
            if message == "leave": break
            if message == "sleep":  # and answer nobody, until the test wakes it
                open(sys.argv[1] + "/asleep", "w").close()
                while os.path.exists(sys.argv[1] + "/asleep"): time.sleep(0.01)
            if message == "card":
                await socket.send(['{"card":', '"frog"}'])  # in two frames
                await socket.send(b"\xe6\x98")  # two thirds of a character
            if message == "flood":
                for i in range(40):
                    await socket.send("x" * (1 << 20))
                    open(sys.argv[1] + "/sent", "w").write(str(i + 1))
            await socket.send(message)
    except websockets.ConnectionClosed: pass
async def main():
    async with websockets.serve(echo, "127.0.0.1", 0, max_size=None) as server:
        open(sys.argv[1] + "/port", "w").write(str(server.sockets[0].getsockname()[1]) + "\n")
        await asyncio.Future()
asyncio.run(main())
)";

TEST_F(NetworkTest, LongTextsSurviveTheSocket) {
  const Server server = StartPython(kEcho);
  const int port = Server::AwaitPort(folder.GetPath() + "/port");
  ASSERT_NE(port, 0);
  const std::string url = "ws://127.0.0.1:" + std::to_string(port) + "/room?table=1";
  const auto socket = rt::New<Network::WebSocket>();
  std::string errors;
  std::vector<std::string> calls;
  int opened = 0, closed = 0;
  socket->OnOpen = [&] { ++opened; };
  socket->OnClose = [&] { ++closed; };
  socket->OnError = [&](std::string text) { errors += text; };
  socket->OnMessage = [&](std::string text) { calls.push_back(text); };
  socket->SendWebSocketMessage("dropped");
  socket->Open(url, {{"X-Game", "pairs"}});
  ASSERT_TRUE(Await([&] { return !calls.empty(); })) << errors;
  // The poem is longer than what may wait to be received.
  std::string poem;
  for (int i = 0; i < 400'000; ++i) poem += i % 7 ? "春眠不觉晓" : "a";
  socket->terminated = "\n";
  socket->SendWebSocketMessage(poem);
  socket->SendWebSocketMessage("second");
  ASSERT_TRUE(Await([&] { return calls.size() == 3; }));
  EXPECT_TRUE(calls == std::vector<std::string>({"/room?table=1 pairs", poem + "\n", "second\n"}));

  socket->terminated.clear();
  calls.clear();
  socket->SendWebSocketMessage("");
  socket->SendWebSocketMessage("card");
  ASSERT_TRUE(Await([&] { return calls.size() >= 3 && calls.back() == "card"; }));
  EXPECT_EQ(calls, (std::vector<std::string>{"", R"({"card":"frog"})", "\xE6\x98", "card"}));

  socket->Close();
  socket->Close();
  ASSERT_TRUE(Await([&] { return closed == 1; }));
  // It can be opened again, and hears when the server leaves.
  socket->Open(url, {});
  ASSERT_TRUE(Await([&] { return opened == 2; }));
  socket->SendWebSocketMessage("leave");
  ASSERT_TRUE(Await([&] { return closed == 2; }));
  EXPECT_EQ(errors, "");

  // One that is told to close while it still connects opens all the same, and can be closed then. An attempt that was
  // overtaken ends by itself.
  for (int frames : {0, 1, 5}) {
    const auto other = rt::New<Network::WebSocket>();
    bool isOpen = false, isClosed = false;
    other->OnOpen = [&] { isOpen = true; };
    other->OnClose = [&] { isClosed = true; };
    other->Open(url, {});
    other->Open(url, {});
    for (int i = 0; i < frames; ++i) {
      std::this_thread::sleep_for(std::chrono::milliseconds(2));
      loop.Step(0);
    }
    other->SendWebSocketMessage("x");
    other->Close();
    ASSERT_TRUE(Await([&] { return isOpen; }));
    other->Close();
    ASSERT_TRUE(Await([&] { return isClosed; }));
  }
  for (int i = 0; i < 40; ++i) {
    std::this_thread::sleep_for(std::chrono::milliseconds(5));
    loop.Step(0);
  }
}

// As in the background, where no frame runs.
TEST_F(NetworkTest, WhatNobodyReceivesWaitsAtTheServer) {
  const Server server = StartPython(kEcho);
  const int port = Server::AwaitPort(folder.GetPath() + "/port");
  const auto socket = rt::New<Network::WebSocket>();
  int heard = 0;
  socket->OnMessage = [&](std::string) { ++heard; };
  socket->Open("ws://127.0.0.1:" + std::to_string(port), {});
  ASSERT_TRUE(Await([&] { return heard == 1; }));
  socket->SendWebSocketMessage("flood");
  std::this_thread::sleep_for(std::chrono::seconds(1));
  EXPECT_LT(std::stoi(rt::File::ReadAllText(folder.GetPath() + "/sent")), 30);
  EXPECT_TRUE(Await([&] { return heard == 42; })) << heard;
  socket->Close();
  Await([&] { return !socket->ws; });
}

TEST_F(NetworkTest, AServerThatWasLeftIsHeardNoMore) {
  const std::string portFile = folder.GetPath() + "/port", asleep = folder.GetPath() + "/asleep";
  const Server slow = StartPython(kEcho);
  const std::string first = "ws://127.0.0.1:" + std::to_string(Server::AwaitPort(portFile));
  rt::File::Delete(portFile);
  const Server quick = StartPython(kEcho);
  const std::string second = "ws://127.0.0.1:" + std::to_string(Server::AwaitPort(portFile));

  const auto socket = rt::New<Network::WebSocket>();
  std::string heard, errors;
  int closed = 0;
  socket->OnMessage = [&](std::string text) { heard += text; };
  socket->OnError = [&](std::string text) { errors += text; };
  socket->OnClose = [&] { ++closed; };
  socket->Open(first + "/1", {});
  ASSERT_TRUE(Await([&] { return heard == "/1 "; }));
  socket->SendWebSocketMessage("sleep");
  ASSERT_TRUE(Await([&] { return rt::File::Exists(asleep); }));
  socket->SendWebSocketMessage("bye");
  socket->Close();
  socket->OnOpen = [&] { socket->SendWebSocketMessage("hello"); };
  socket->Open(second + "/2", {});
  EXPECT_TRUE(Await([&] { return heard == "/1 /2 hello"; })) << heard;
  rt::File::Delete(asleep);
  ASSERT_TRUE(Await([&] { return closed == 1; }));
  socket->Close();
  ASSERT_TRUE(Await([&] { return closed == 2; }));
  EXPECT_EQ(heard + errors, "/1 /2 hello");
}

TEST_F(NetworkTest, SocketsEndWithTheGameThatOpenedThem) {
  const Server server = StartPython(kEcho);
  const int port = Server::AwaitPort(folder.GetPath() + "/port");
  ASSERT_NE(port, 0);
  const auto lua = rt::New<rt::LuaEnvironment>();
  lua->DoString(
      "socket = Kestrum.Modules.Network.WebSocket() socket:Open(...) "
      "socket.OnError = function(text) end socket.OnOpen = function() isOpen = true end",
      "game", nullptr, {"ws://127.0.0.1:" + std::to_string(port)});
  const rt::WeakRef socket = lua->GetGlobals()->Get<rt::Ref<Network::WebSocket>>("socket");
  ASSERT_TRUE(Await([&] { return lua->GetGlobals()->Get<bool>("isOpen"); }));
  EXPECT_TRUE(lua->Dispose().empty()) << "no function is held any more";
  EXPECT_TRUE(Await([&] { return !socket.IsAlive(); }));
}

TEST_F(NetworkTest, SocketsReportWhatTheyMeet) {
  rt::LocalServer server(folder.GetPath());
  server.Misbehave("/silent", {.delay = 100}, 1);
  for (std::string url : {server.GetUrl("/page"), std::string("ws://127.0.0.1:1/"), std::string("no address"),
                          "ws" + server.GetUrl("/page").substr(4)}) {
    const auto socket = rt::New<Network::WebSocket>();
    std::string error;
    socket->OnError = [&](std::string text) { error = text; };
    socket->Open(url, {});
    EXPECT_TRUE(Await([&] { return !error.empty(); })) << url;
  }
  // A script gives up an attempt, which Close does not end yet.
  server.Misbehave("/deaf", {.delay = 100}, 1);
  const auto lua = rt::New<rt::LuaEnvironment>();
  lua->DoString(
      "local socket = Kestrum.Modules.Network.WebSocket() assert(not socket.ws and not socket.cts) "
      "socket.OnError = function(text) problem = text end "
      "socket:Open(...) assert(not socket.ws:IsOpen()) socket:Close() socket.cts:Cancel() assert(not problem)",
      "game", nullptr, {"ws" + server.GetUrl("/deaf").substr(4)});
  EXPECT_TRUE(Await([&] { return !lua->GetGlobals()->Get<std::string>("problem").empty(); }));
  lua->Dispose();
  // Nobody waits for a server that says nothing.
  const auto socket = rt::New<rt::WebSocketClient>();
  const rt::Task<> connected = socket->Connect("ws" + server.GetUrl("/silent").substr(4), {});
  std::this_thread::sleep_for(std::chrono::milliseconds(50));
  socket->Abort();
  EXPECT_TRUE(Await([&] { return connected.IsCompleted(); }));
  rt::HttpHeaders broken;
  broken.Set("a", "b\r\nc: d");
  EXPECT_THROW((void)rt::New<rt::WebSocketClient>()->Connect("ws://h/", broken), rt::ArgumentException);
}

TEST_F(NetworkTest, AFolderTreeArrivesWholeOnTheServer) {
  const std::string root = folder.GetPath();
  rt::Directory::Create(root + "/share");
  const int port = 20000 + getpid() % 20000;
  rt::File::WriteAllText(root + "/nginx.conf", rt::Replace(rt::Replace(R"(
load_module /usr/lib/nginx/modules/ngx_http_dav_ext_module.so;
user root; pid ROOT/nginx.pid; daemon off; error_log ROOT/error.log; events {}
http {
  access_log off; client_body_temp_path ROOT/body; proxy_temp_path ROOT/1; fastcgi_temp_path ROOT/2;
  uwsgi_temp_path ROOT/3; scgi_temp_path ROOT/4; client_max_body_size 0; root ROOT/share;
  server {
    listen 127.0.0.1:PORT;
    location / { dav_methods PUT DELETE MKCOL; dav_ext_methods PROPFIND OPTIONS; error_page 405 =200 $uri; }
    location /moved/ { return 302 http://127.0.0.1:PORT/base/; }
    location /away/ { return 302 http://127.0.0.2:PORT/base/; }
    location /locked/ { return 401; }
  }
})",
                                                                       "ROOT", root),
                                                           "PORT", std::to_string(port)));
  const Server server({"/usr/sbin/nginx", "-p", root, "-c", root + "/nginx.conf", "-e", root + "/error.log"});
  ASSERT_TRUE(Await([&] { return rt::File::Exists(root + "/nginx.pid"); }));

  const std::string base = "http://127.0.0.1:" + std::to_string(port) + "/";
  rt::Directory::Create(root + "/data/pack/in/ner");
  const std::vector<std::pair<std::string, std::string>> files = {
      {"a.txt", "hello"}, {"empty", ""}, {"in/春 %20.png", std::string(300'000, 'x')}, {"in/ner/b.txt", "b"}};
  for (const auto& [name, text] : files) rt::File::WriteAllText(root + "/data/pack/" + name, text);
  rt::File::WriteAllText(root + "/data/pack/in/b.meta", "not this one");
  auto result =
      loop.Run(WebDavClient::UploadDirectoryAsync(root + "/data/pack", base + "base", {"\\.meta$"}, "ann", "secret"));
  EXPECT_TRUE(result.Success) << result.ErrorMessage;
  for (const auto& [name, text] : files) EXPECT_EQ(rt::File::ReadAllText(root + "/share/base/pack/" + name), text);
  EXPECT_FALSE(rt::File::Exists(root + "/share/base/pack/in/b.meta"));

  EXPECT_TRUE(loop.Run(WebDavClient::GetFileFromUrl(base + "base/", "ann", "secret")).Success);
  EXPECT_EQ(loop.Run(WebDavClient::GetFileFromUrl(base + "none/", "ann", "secret")).ErrorMessage, "404");
  result = loop.Run(WebDavClient::GetContentFromUrl(base + "base/pack/a.txt"));
  EXPECT_EQ(std::pair(result.Success, result.ErrorMessage), std::pair(true, std::string("hello")));
  EXPECT_TRUE(loop.Run(WebDavClient::DownloadFile(base + "base/pack/a.txt", root + "/back.txt")).Success);
  EXPECT_EQ(rt::File::ReadAllText(root + "/back.txt"), "hello");
  EXPECT_FALSE(loop.Run(WebDavClient::DownloadFile(base + "none.txt", root + "/back.txt")).Success);
  EXPECT_EQ(rt::File::ReadAllText(root + "/back.txt"), "hello");

  // What is refused is no success, and the login does not follow to another server.
  EXPECT_EQ(loop.Run(WebDavClient::DeleteAsync(base + "locked/", "ann", "secret")).ErrorMessage, "Unauthorized");
  EXPECT_TRUE(loop.Run(WebDavClient::DeleteAsync(base + "away/", "ann", "secret"))
                  .ErrorMessage.starts_with("the server names another one: "));
  EXPECT_TRUE(rt::Directory::Exists(root + "/share/base"));
  EXPECT_TRUE(loop.Run(WebDavClient::DeleteAsync(base + "moved/", "ann", "secret")).Success);
  EXPECT_FALSE(rt::Directory::Exists(root + "/share/base"));
  EXPECT_TRUE(loop.Run(WebDavClient::DeleteAsync(base + "base/", "ann", "secret")).Success);
  EXPECT_THROW(loop.Run(WebDavClient::UploadFileAsync(root + "/none", base, "ann", "secret")),
               rt::FileNotFoundException);
  for (const std::string& line : log.Lines()) EXPECT_EQ(line.find("secret"), std::string::npos);
}

TEST_F(NetworkTest, FilesComeFromAnFtpServer) {
  const Server server = StartPython(R"(
import sys
from pyftpdlib.authorizers import DummyAuthorizer
from pyftpdlib.handlers import FTPHandler
from pyftpdlib.servers import FTPServer
import logging; logging.disable()
FTPHandler.authorizer = DummyAuthorizer()
FTPHandler.authorizer.add_user("ann", "secret", sys.argv[1] + "/share")
server = FTPServer(("127.0.0.1", 0), FTPHandler)
open(sys.argv[1] + "/port", "w").write(str(server.socket.getsockname()[1]) + "\n")
server.serve_forever()
)");
  rt::Directory::Create(folder.GetPath() + "/share/in");
  const std::string content(200'000, 'k');
  rt::File::WriteAllText(folder.GetPath() + "/share/in/big.bin", content);
  rt::File::WriteAllText(folder.GetPath() + "/share/in/春.txt", "x");
  const int port = Server::AwaitPort(folder.GetPath() + "/port");
  ASSERT_NE(port, 0);
  const std::string url = "ftp://127.0.0.1:" + std::to_string(port) + "/in";
  EXPECT_THROW(WebDavClient::GetFtpListDirectory(url, false), rt::SocketException);
  WebDavClient::SetFtpAccount({"ann", "secret"});
  auto names = WebDavClient::GetFtpListDirectory(url, true);
  std::ranges::sort(names);
  EXPECT_EQ(names, (std::vector{url + "/big.bin", url + "/春.txt"}));
  std::vector<std::pair<int, float>> reports;
  auto note = [&](int code, float percent) { reports.emplace_back(code, percent); };
  const std::string target = folder.GetPath() + "/new/big.bin";
  WebDavClient::DownloadFtpFile(url + "/big.bin", target, note);
  ASSERT_TRUE(Await([&] { return !reports.empty() && reports.back().first != 1; }));
  EXPECT_EQ(reports.back(), std::pair(5, 100.f));
  EXPECT_EQ(rt::File::ReadAllText(target), content);
  EXPECT_THROW(WebDavClient::DownloadFtpFile(url + "/none", target, note), rt::SocketException);
  EXPECT_EQ(rt::File::ReadAllText(target), content);
}

TEST_F(NetworkTest, TheHostKeepsValuesOfGames) {
  using namespace Data;
  EXPECT_EQ(GamePersistHelper::CallStaticForInt("best", 5), 0);
  EXPECT_EQ(GamePersistHelper::CallStaticForString("name", "x"), std::nullopt);
  const auto host = rt::New<rt::ScriptedHost>();
  host->AnswerMethod("getIntegerForKey", [](const std::vector<rt::Box>& args) {
    return args[0].Get<std::string>() == "best" ? rt::Box(12) : args[1];
  });
  rt::HostApp::Set(host);
  EXPECT_EQ(GamePersistHelper::CallStaticForInt("best", 5), 12);
  EXPECT_EQ(GamePersistHelper::CallStaticForInt("other", 5), 5);

  // Scripts may name another class of the host, but none that could load code.
  const auto lua = rt::New<rt::LuaEnvironment>();
  lua->DoString("helper = Kestrum.Modules.Data.GamePersistHelper helper.platformSystemClass = 'com.maker.Values'");
  for (const char* name : {"java.lang.System", "java/lang/Runtime", "android.os.Process"})
    EXPECT_THROW(lua->DoString(std::string("helper.platformSystemClass = '") + name + "'"), rt::LuaException);
  EXPECT_EQ(GamePersistHelper::platformSystemClass, "com.maker.Values");
  // The one that takes the engine's messages is no way to the host's files.
  EXPECT_THROW(lua->DoString("helper.CallStatic('sendMessage', 'openProtocol', 'kestrum://file/unZip?{}')"),
               rt::LuaException);
  lua->Dispose();
  rt::HostApp::Set(nullptr);

  auto& data = rt::AndroidDevice::Get().metaData;
  (*data)["channel"] = std::string("desktop");
  EXPECT_EQ(ApplicationMetadata::GetString("channel", "none"), "desktop");
  EXPECT_EQ(ApplicationMetadata::GetString("other", "none"), "none");
  data.reset();
  EXPECT_EQ(ApplicationMetadata::GetString("other", "none"), "");
  EXPECT_EQ(log.Lines(rt::LogType::Error).size(), 1u);
}

}  // namespace
}  // namespace Kestrum::Modules
