/*
 * Fills a scripted host with replies, so that a program which asks the app by route is answered
 * without one. Fixed replies come from two tables; those that depend on the call, or on what came
 * before, are lambdas that hold their state in shared pointers. Where the real outcome would come
 * later, as with a film or the parental gate, the call itself returns nothing and a message
 * follows from the main thread. Stage gives an answer of its own for "game/openGame" after these,
 * so GiveUsualAnswers has to run first.
 */
#include "host/stage/UsualAnswers.h"

#include "engine/core/text/Number.h"
#include "engine/device/Application.h"
#include "engine/device/Screen.h"
#include "engine/tasks/Threads.h"
#include "engine/text/DateTime.h"
#include "engine/text/Json.h"
#include "foundation/union/DizerUzevudu.h"
#include "stand-ins/HostDownloader.h"
#include "stand-ins/HostUnzip.h"

namespace host {
namespace {

using Values = rt::OrderedMap<std::string, rt::Box>;

// Every reply is text, also where it stands for a number, a truth value or JSON. The sizes are in
// bytes: 68719476736 is 64 * 1024^3, and 2147483648 is one more than a signed 32-bit integer
// holds, so whoever parses them needs a wider type.
constexpr std::pair<const char*, const char*> kFacts[] = {
    {"account/getBabyID", ""},
    {"account/getBaseHeadInfo", R"({"OpenID":"desktop"})"},
    {"account/isLogin", "false"},
    {"ad/isInterstitialLoad", "false"},
    {"apk/checkDownloadMarket", "false"},
    {"apk/isAppInstalled", "{}"},
    {"base/getCountry", "US"},
    {"base/getDebug", "false"},
    {"base/getGamePatchPath", ""},
    {"base/getSDTotalSize", "68719476736"},
    {"base/getStringForKey", ""},
    {"base/isInternationalApp", "false"},
    {"business/gameSoundSetting", R"({"bgVolume":1.0,"soundEffectVolume":1.0})"},
    {"business/getAge4Umeng", "5"},
    {"business/getAppAge", "5"},
    {"business/getConfig", ""},
    {"business/isDomesticChannelInternationalApp", "false"},
    {"business/isInspireOpen", "true"},
    {"business/isPlayInspireVideo", "true"},
    {"custom/getDns", "127.0.0.1"},
    {"util/getAge4Umeng", "5"},
    {"util/getAvailMemory", "2147483648"},
    {"util/getNetworkType", "WIFI"},
    {"util/getNotchSize", "0"},
    {"util/getSDAvailableSizeByte", "34359738368"},
    {"util/hasNotch", "false"},
    {"util/needLimitMemoryUsage", "false"},
    {"util/supportBundle", "false"},
};

// What the app would show or pass on. Here the record of the call is all that happens.
constexpr const char* kOrders[] = {
    "account/showOverseaAgreement",
    "account/showPrivacyAgreement",
    "ad/removeBanner",
    "ad/showBanner",
    "ad/showInterstitial",
    "analysis/qastelRecordEvent",
    "analysis/sendEventUMengWithAge",
    "analysis/umengBeginPage",
    "analysis/umengDuration",
    "analysis/umengEndPage",
    "analysis/umengOnEventBegin",
    "analysis/umengOnEventEnd",
    "analysis/umengSendEvent",
    "analysis/umengSendEventWithMap",
    "analysis/viewActivating",
    "analysis/zephraEndEvent",
    "analysis/zephraRecordEvent",
    "analysis/zephraStartEvent",
    "analysis/zephraStartTrackMap",
    "base/jumpToSystemSettingPage",
    "business/allowInspireVideo",
    "business/openWebNavigator",
    "business/rejectedInspireVideo",
    "business/requestAdList",
    "business/setGameSoundSetting",
    "business/showParentCenter",
    "business/showRest",
    "game/embedGameStatus",
    "game/openGame",
    "game/showExitGameDialog",
    "util/setCrashTag",
    "util/showToast",
    "wemedia/hideDemoPackageEntrance",
    "wemedia/showDemoPackageEntrance",
};

// The configuration of an ordinary phone. People work on the package, so every start takes it for a new one.
std::string AppConfiguration(const std::string& language) {
  // The time is taken once, when the answers are given, and not at each request. Within a run all
  // requests thus see the same lastPackTime, while a start some seconds later sees a greater one.
  return rt::ToJson(Values{{"versionName", "1.0.0"},
                           {"versionCode", 1},
                           {"packageName", "com.vosset.kestrum"},
                           {"channel", "desktop"},
                           {"ram", 4096},
                           {"lastPackTime", rt::DateTime::UtcNow().ToUnixSeconds()},
                           {"productId", "2001"},
                           {"country", "US"},
                           {"language", language}});
}

// The child has a purse, which lasts as long as the host.
void AnswerForCoins(rt::ScriptedHost& host) {
  // Both lambdas hold a copy of the pointer, so they share one number that outlives this function.
  // From 0, a change of 30 makes 30, and a change of 10 with isUse "True" then makes 20.
  const auto coins = std::make_shared<int>(0);
  host.AnswerWith("business/getLexivoUserInfo",
                  [coins](const std::string&) { return rt::ToJson(Values{{"coin", *coins}}); });
  host.AnswerWith("business/setLexivoUserInfo", [coins](const std::string& arguments) {
    // Text that is no number counts as 0 and leaves the purse as it is. Only the exact spelling
    // "True" spends; with other text the coins are added.
    const int change = rt::TryParse<int>(rt::ScriptedHost::ReadArgument(arguments, "coins")).value_or(0);
    *coins += rt::ScriptedHost::ReadArgument(arguments, "isUse") == "True" ? -change : change;
    return std::nullopt;
  });
}

// The app keeps texts for 2D games, as long as it lasts.
void KeepTexts(rt::ScriptedHost& host) {
  // Shared by the reading and the writing lambda, as the purse is.
  const auto texts = std::make_shared<rt::OrderedMap<std::string, std::string>>();
  host.AnswerWith("base/getSharedPreferences", [texts](const std::string& arguments) {
    // The index makes an entry for a key that is not there yet, so reading an unknown key gives an
    // empty text and no failure.
    return (*texts)[rt::ScriptedHost::ReadArgument(arguments, "key")];
  });
  host.AnswerWith("base/setSharedPreferences", [texts](const std::string& arguments) {
    (*texts)[rt::ScriptedHost::ReadArgument(arguments, "key")] = rt::ScriptedHost::ReadArgument(arguments, "value");
    return std::nullopt;
  });
}

// A film for a reward is watched to its end, in the frame after it was asked for.
void AnswerFilms(rt::ScriptedHost& host) {
  host.AnswerWith("business/showInspireVideo", [](const std::string&) {
    // Posted, so that the asking code has returned before it hears of the result. Both messages go
    // out in one action, the reward ahead of the closing, and no frame comes between them.
    rt::PostToMainThread([] {
      rt::ScriptedHost::Send(Kestrum::Zaziv::DizerUzevudu::OBJECT_NAME, "REWARD_INCENTIVE_VIDEO_BACK", "1");
      rt::ScriptedHost::Send(Kestrum::Zaziv::DizerUzevudu::OBJECT_NAME, "REWARD_CALLBACK_CLOSE_NAME", "");
    });
    return std::nullopt;
  });
}

}  // namespace

void GiveUsualAnswers(rt::ScriptedHost& host, const std::string& language) {
  for (const auto& [route, data] : kFacts) host.Answer(route, data);
  // No value at all is a different reply from the empty texts among the facts.
  for (const char* route : kOrders) host.Answer(route, std::nullopt);
  host.Answer("base/getAppConfig", AppConfiguration(language));
  host.Answer("base/getLanguage", language);
  // Asks the screen at each call, so a changed size shows in the next answer.
  host.AnswerWith("base/getScreenWH", [](const std::string&) {
    return rt::ToJson(Values{{"screenWidth", rt::Screen::Get().width}, {"screenHeight", rt::Screen::Get().height}});
  });
  host.AnswerWith("base/exit", [](const std::string&) {
    rt::Application::Quit();
    return std::nullopt;
  });
  AnswerForCoins(host);
  KeepTexts(host);
  AnswerParentalGate(host, true);
  AnswerFilms(host);
  rt::AnswerUnzip(host);
  rt::HostDownloader::Install(host);
}

// The flag is copied into the answer and again into the posted action. A gate that was already
// asked for keeps its result, "1" or "0", even if this is called anew before the message goes out.
void AnswerParentalGate(rt::ScriptedHost& host, bool isPassed) {
  host.AnswerWith("business/showVerify", [isPassed](const std::string&) {
    rt::PostToMainThread([isPassed] {
      rt::ScriptedHost::Send(Kestrum::Zaziv::DizerUzevudu::OBJECT_NAME, "VERIFY_CALLBACK", isPassed ? "1" : "0");
    });
    return std::nullopt;
  });
}

}  // namespace host
