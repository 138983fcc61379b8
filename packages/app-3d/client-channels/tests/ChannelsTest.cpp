#include <netinet/in.h>
#include <sys/socket.h>

#include "app-3d/client-channels/HttpServerManager.h"
#include "app-3d/client-channels/SocketServerManager.h"
#include "sub-apps/server-data/tests/ServerDataFixture.h"

namespace App::Main {
namespace {

using Bytes = std::vector<uint8_t>;

struct Question : rt::Object, IHttpServerRequest {
  RT_LOCAL_OBJECT(Question, IHttpServerRequest)
  Question(int32_t id, std::string path, std::string host = "") : id(id), path(path), host(host) {}
  int32_t GetID() const override { return id; }
  bool GetGet() const override { return body.IsEmpty(); }
  std::string GetHost() const override { return host; }
  std::string GetPath() const override { return path; }
  float GetTimeout() const override { return 1; }
  int32_t GetRetryCount() const override { return 2; }
  ZQV::Request::StringMap GetQuery() const override { return {}; }
  rt::Box GetBody() const override { return body; }
  int32_t id;
  std::string path, host;
  rt::Box body;
};

struct Packet : rt::Object, ISocketServerRequest {
  RT_LOCAL_OBJECT(Packet, ISocketServerRequest)
  Packet(int32_t id, std::optional<Bytes> content) : id(id), content(std::move(content)) {}
  int32_t GetID() const override { return id; }
  int32_t GetSubID() const override { return 7; }
  std::optional<Bytes> GetContent() const override { return content; }
  int32_t id;
  std::optional<Bytes> content;
};

class ChannelsTest : public test::ServerDataFixture {
 protected:
  ChannelsTest() {
    sockaddr_in address{.sin_family = AF_INET, .sin_addr = {htonl(INADDR_LOOPBACK)}};
    socklen_t size = sizeof address;
    EXPECT_EQ(bind(listener, reinterpret_cast<sockaddr*>(&address), size), 0);
    getsockname(listener, reinterpret_cast<sockaddr*>(&address), &size);
    channel = rt::New<SocketServerManager>("127.0.0.1", ntohs(address.sin_port));
  }
  ~ChannelsTest() override {
    channel->Stop();
    for (int socket : {listener, peer}) close(socket);
    loop.Step();
  }
  void Connect() {
    listen(listener, 1);
    channel->Start();
    peer = accept(listener, nullptr, nullptr);
  }
  Bytes ReadOneByOne(size_t count) {
    Bytes bytes(count);
    for (uint8_t& byte : bytes) EXPECT_EQ(read(peer, &byte, 1), 1);
    return bytes;
  }
  [[nodiscard]] bool WaitForLine(const std::string& part) {
    return loop.RunUntil([&] { return usleep(1000), log.Contains(part); }, 20000);
  }

  const int listener = socket(AF_INET, SOCK_STREAM, 0);
  int peer = -1;
  rt::Ref<SocketServerManager> channel;
};

TEST_F(ChannelsTest, RequestsGoOutInOrderAndThoseWithoutAnswerQueueAgain) {
  const auto http = rt::New<HttpServerManager>("https://a.example");
  std::string heard;
  http->OnRecevied = [&](const HttpServerRespone& answer) {
    heard += std::to_string(answer.Request->GetID()) + ":" + answer.CodeString + " ";
  };
  replies = {{"good", "{}"}, {"silent", "}"}};
  http->Send(rt::New<Question>(1, "silent"));
  http->Send(rt::New<Question>(2, "good", "https://b.example/"));
  http->Send(rt::New<Question>(0, "good"));
  http->Send(rt::New<Packet>(3, Bytes()));
  http->Start();
  http->Start();
  ASSERT_TRUE(loop.RunUntil([&] { return heard.size() > 4; }, 3000));
  EXPECT_EQ(heard, "2:0 1:990 ");
  EXPECT_EQ(asked.front().first, "https://a.example/silent");
  EXPECT_EQ(std::ranges::count(asked, "https://b.example/good", [](auto& each) { return each.first; }), 1);
  EXPECT_EQ(asked.size(), 1u + 3 * 3);  // the layer below tries three times itself

  http->Status = HttpServerManager::StatusType::Paused;
  loop.Pass(0.2);
  http->Send(rt::New<Question>(4, "good"));
  loop.Pass(1);
  EXPECT_EQ(heard, "2:0 1:990 ");
  http->Status = HttpServerManager::StatusType::Running;
  rt::Time::SetTimeScale(0);  // the game shows a menu
  loop.Pass(1);
  EXPECT_EQ(heard, "2:0 1:990 4:0 ");
  Kestrum::Zaziv::Core3D::CoreToken::ClearEverything();
  EXPECT_TRUE(WaitForLine("消息发送线程退出"));
  EXPECT_EQ(http->Status, HttpServerManager::StatusType::Terminate);
}

TEST_F(ChannelsTest, APostCarriesItsBodyAndARefusalIsNotTriedAgain) {
  const auto http = rt::New<HttpServerManager>("https://a.example");
  std::string heard;
  http->OnRecevied = [&](const HttpServerRespone& answer) { heard += answer.Exception ? answer.CodeString : "fine"; };
  http->AddHeader("Frog", "green");
  auto post = rt::New<Question>(1, "score");
  post->body = std::vector<int32_t>{4, 2};
  host->Answer("base/postRequest", "");
  http->Send(rt::New<Question>(2, "refused"));
  http->Send(post);
  http->Start();
  ASSERT_TRUE(loop.RunUntil([&] { return !host->GetCalls("base/postRequest").empty(); }));
  EXPECT_EQ(heard, "500");
  EXPECT_EQ(asked.size(), 3u);  // one request of the channel
  const std::string call = host->GetCalls("base/postRequest")[0];
  EXPECT_TRUE(call.find("[4,2]") != call.npos && call.find("green") != call.npos) << call;
  http->Stop();
  http->Send(rt::New<Question>(3, "good"));
  replies["good"] = "{}";
  http->Start();
  ASSERT_TRUE(loop.RunUntil([&] { return host->GetCalls("base/postRequest").size() > 1; }));
  EXPECT_EQ(heard, "500") << "the request that was under way goes first";
  EXPECT_FALSE(log.Contains("[4,2]")) << "what a game tells its server is not logged";
}

TEST_F(ChannelsTest, PacketsArriveByteForByteUntilTheAppEnds) {
  channel->Send(rt::New<Packet>(258, Bytes{1, 2, 3, 4, 5}));
  channel->Send(rt::New<Packet>(0, Bytes{9}));
  Connect();
  EXPECT_EQ(ReadOneByOne(17), (Bytes{2, 1, 0, 0, 7, 0, 0, 0, 13, 0, 0, 0, 1, 2, 3, 4, 5}));
  EXPECT_EQ(write(peer, "noise", 5), 5);
  channel->Send(rt::New<Packet>(1, std::nullopt));
  EXPECT_EQ(ReadOneByOne(12), (Bytes{1, 0, 0, 0, 7, 0, 0, 0, 8, 0, 0, 0}));

  Bytes large(12 << 20), arrived(large.size());
  for (size_t i = 0; i < large.size(); i += 997) large[i] = uint8_t(i);
  channel->WriteTimeout = 0;
  channel->Send(rt::New<Packet>(1, large));
  ReadOneByOne(12);
  EXPECT_EQ(recv(peer, arrived.data(), arrived.size(), MSG_WAITALL), ssize_t(large.size()));
  EXPECT_TRUE(arrived == large);

  channel->Send(rt::New<Packet>(1, large));  // nobody reads this one
  Kestrum::Zaziv::Core3D::CoreToken::ClearEverything();
  EXPECT_FALSE(channel->IsRunning() || channel->GetConnected());
}

TEST_F(ChannelsTest, ARefusedAStalledAndAnUnreadableConnectionAreLogged) {
  channel->Start();
  EXPECT_TRUE(WaitForLine("连接服务器失败: 127.0.0.1:") && channel->IsRunning());
  channel->Stop();
  channel->WriteTimeout = 50;
  Connect();
  channel->Send(rt::New<Packet>(1, Bytes(32 << 20)));
  EXPECT_TRUE(WaitForLine("Connection timed out") && WaitForLine("消息接收线程退出") && !channel->GetConnected());
  channel->Stop();
  channel->Address = "server.example";
  channel->Start();
  EXPECT_TRUE(WaitForLine("no address to connect to"));
}

}  // namespace
}  // namespace App::Main
