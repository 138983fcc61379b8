/*
 * Moves files over WebDAV, with plain HTTP requests, and over FTP. The WebDAV operations build a
 * Basic login and end in Ask, which sends one request and leaves the status to its caller. Uploads
 * first make the collections above the target, then put the files one after another, and let
 * exceptions through to the caller. Deleting, listing and downloading run inside Catch, which
 * turns exceptions into failed results. The FTP login and the download login are shared state, so
 * they must be set before the operations that use them.
 */
#include "games-2d/network/WebDavClient.h"

#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "engine/core/text/Text.h"
#include "engine/crypto/Bytes.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"
#include "engine/net/FtpClient.h"
#include "engine/net/WebRequest.h"
#include "engine/tasks/Threads.h"
#include "engine/text/Regex.h"

namespace Kestrum::Modules::WebDav {
namespace {

using Result = WebDavClient::Result;
using Answer = rt::Ref<rt::WebRequest>;

// A whole client and not an Account: SetFtpAccount builds it anew, and a download takes a copy
// along to its worker.
rt::FtpClient ftpAccount;
Account downloadAccount;
const rt::StateReset reset([] {
  ftpAccount = {};
  downloadAccount = {};
});

constexpr double kTimeout = 30;
constexpr int kMostRedirections = 10;

std::string GetStatusName(int status) {
  static const std::pair<int, const char*> names[] = {{400, "BadRequest"},
                                                      {401, "Unauthorized"},
                                                      {402, "PaymentRequired"},
                                                      {403, "Forbidden"},
                                                      {404, "NotFound"},
                                                      {405, "MethodNotAllowed"},
                                                      {406, "NotAcceptable"},
                                                      {407, "ProxyAuthenticationRequired"},
                                                      {408, "RequestTimeout"},
                                                      {409, "Conflict"},
                                                      {410, "Gone"},
                                                      {411, "LengthRequired"},
                                                      {412, "PreconditionFailed"},
                                                      {413, "RequestEntityTooLarge"},
                                                      {414, "RequestUriTooLong"},
                                                      {415, "UnsupportedMediaType"},
                                                      {416, "RequestedRangeNotSatisfiable"},
                                                      {417, "ExpectationFailed"},
                                                      {421, "MisdirectedRequest"},
                                                      {422, "UnprocessableEntity"},
                                                      {423, "Locked"},
                                                      {424, "FailedDependency"},
                                                      {426, "UpgradeRequired"},
                                                      {428, "PreconditionRequired"},
                                                      {429, "TooManyRequests"},
                                                      {431, "RequestHeaderFieldsTooLarge"},
                                                      {451, "UnavailableForLegalReasons"},
                                                      {500, "InternalServerError"},
                                                      {501, "NotImplemented"},
                                                      {502, "BadGateway"},
                                                      {503, "ServiceUnavailable"},
                                                      {504, "GatewayTimeout"},
                                                      {505, "HttpVersionNotSupported"},
                                                      {506, "VariantAlsoNegotiates"},
                                                      {507, "InsufficientStorage"},
                                                      {508, "LoopDetected"},
                                                      {510, "NotExtended"},
                                                      {511, "NetworkAuthenticationRequired"}};
  for (const auto& [number, name] : names)
    if (number == status) return name;
  // A number outside the table is given as digits: 404 gives "NotFound", but 418 gives "418".
  return std::to_string(status);
}

// Joins both with a colon before encoding, so "a" and "b" give "Basic YTpi". In Basic
// authentication the first colon ends the user name, so the name cannot contain one.
std::string GetAuth(const std::string& username, const std::string& password) {
  return "Basic " + rt::ToBase64(username + ":" + password);
}

// Runs an operation whose errors are logged and become its result, as `describe` puts them.
rt::Task<Result> Catch(rt::Task<Result> operation, std::string (*describe)(const std::exception_ptr&)) {
  try {
    co_return co_await operation;
  } catch (...) {
    rt::LogError(rt::ToText(std::current_exception()));
    // The log gets the full text, the caller what `describe` makes of the error: MessageOf for
    // deleting, ToText for listing and downloads.
    co_return Result::Failed(describe(std::current_exception()));
  }
}

// Asks the server, and throws unless it answers. Redirections are answers too.
rt::Task<Answer> Ask(std::string method, std::string url, std::string authorization, const char* depth,
                     rt::Ref<rt::DownloadHandler> handler = nullptr, std::optional<rt::Bytes> body = {}) {
  const auto request = rt::New<rt::WebRequest>(url, method, handler);
  // A body that is present but has no bytes is still set, so an empty file is put like any other,
  // while requests such as PROPFIND pass none.
  if (body) request->SetBody(std::move(*body));
  request->SetHeader("Authorization", authorization);
  // "0" asks about the resource alone, "1" also about its direct members. Null leaves the header
  // out.
  if (depth) request->SetHeader("Depth", depth);
  request->SetTimeout(kTimeout);
  // Delete has to see a redirection itself, to compare the servers before it sends the login to
  // the new address.
  request->SetFollowsRedirections(false);
  co_await request->Send();
  // Code 0 means that no HTTP answer came. A 404 or a 500 does not throw here; the callers judge
  // those.
  if (request->GetResponseCode() == 0) throw rt::SocketException(request->GetError());
  co_return request;
}

rt::Task<bool> MakeOne(std::string url, std::string authorization) {
  try {
    // Asks before it creates, because WebDAV answers MKCOL with 405 where a collection already
    // exists. Only a 404 leads to MKCOL: with 404 and then 201 the result is true, while a 401 to
    // the first question is logged and gives false.
    int status = (co_await Ask("PROPFIND", url, authorization, "0"))->GetResponseCode();
    if (status == 404) status = (co_await Ask("MKCOL", url, authorization, nullptr))->GetResponseCode();
    if (status >= 400) rt::LogError(GetStatusName(status));
    co_return status < 400;
  } catch (...) {
    rt::LogError(rt::ToText(std::current_exception()));
    co_return false;
  }
}

// Where the path of an address begins, and where it ends.
std::pair<size_t, size_t> GetPathRange(const std::string& url) {
  const size_t host = url.find("://") == std::string::npos ? 0 : url.find("://") + 3;
  const size_t start = std::min(url.find_first_of("/?#", host), url.size());
  return {start, std::min(url.find_first_of("?#", start), url.size())};
}

// Makes the collection and all above it.
rt::Task<bool> MakeCol(std::string url, std::string authorization) {
  const auto [start, end] = GetPathRange(url);
  std::string path = "/";
  for (const std::string& segment : rt::Split(url.substr(start, end - start), "/", true)) {
    path += segment + "/";
    if (!co_await MakeOne(url.substr(0, start) + path + url.substr(end), authorization)) co_return false;
  }
  co_return true;
}

rt::Task<Result> Put(std::string path, std::string targetUrl, std::string authorization) {
  // Read aside: it may be large.
  rt::Bytes bytes = co_await rt::RunOnWorker([path] { return rt::File::ReadAllBytes(path); });
  // Ask throws only when no answer comes, so a refusal by the server arrives here as a status: 507
  // becomes a failed result with "InsufficientStorage".
  const Answer answer = co_await Ask("PUT", targetUrl, authorization, nullptr, nullptr, std::move(bytes));
  const int status = answer->GetResponseCode();
  co_return status < 400 ? Result::Succeed() : Result::Failed(GetStatusName(status));
}

rt::Task<Result> PutFolder(std::string path, std::string targetUrl, std::vector<std::string> excludeRegex,
                           std::string authorization, int depth) {
  // The uploaded folder itself has depth 10 and each level below has one less. A folder on the
  // eleventh level therefore gets 0 and ends the whole upload, after its own collection has been
  // made on the server.
  if (depth < 1)
    co_return Result::Failed("文件夹深度超过上限$" + std::to_string(WebDavClient::RecursiveDepth) + "层！");
  for (const std::string& file : rt::Directory::GetFiles(path)) {
    // The expressions meet the path as GetFiles gives it, not just the name. Folders are not
    // tested, so one whose files are all left out is still made on the server.
    if (std::ranges::any_of(excludeRegex, [&](const std::string& text) { return rt::Regex(text).IsMatch(file); }))
      continue;
    // The name is escaped, since a "#" or "?" in it would otherwise end the path of the address.
    const Result result = co_await Put(file, targetUrl + rt::EscapeUrl(rt::Path::GetFileName(file)), authorization);
    // Files go up one at a time and before the subfolders. What was put before a failure stays on
    // the server.
    if (!result.Success) co_return result;
  }
  for (const std::string& folder : rt::Directory::GetDirectories(path)) {
    const std::string url = targetUrl + rt::EscapeUrl(rt::Path::GetFileName(folder)) + "/";
    // One request is enough here, with no walk through the levels above: the parent was made
    // before this folder was entered.
    if (!co_await MakeOne(url, authorization)) co_return Result::Failed("无法创建路径：" + targetUrl);
    const Result result = co_await PutFolder(folder, url, excludeRegex, authorization, depth - 1);
    if (!result.Success) co_return result;
  }
  co_return Result::Succeed();
}

rt::Task<Result> Delete(std::string url, std::string authorization) {
  const std::string server = url.substr(0, GetPathRange(url).first);
  // Starts at 0 and includes the limit: the first address and ten further ones, so at most eleven
  // probes.
  for (int i = 0; i <= kMostRedirections; ++i) {
    // Redirections are followed with this harmless question, so DELETE goes only to an address
    // that has answered it with a 2xx.
    const Answer probe = co_await Ask("PROPFIND", url, authorization, "0");
    const int status = probe->GetResponseCode();
    if (status == 404) co_return Result::Succeed();
    if (status >= 200 && status < 300) {
      const int deleted = (co_await Ask("DELETE", url, authorization, nullptr))->GetResponseCode();
      // A redirection in answer to DELETE itself is not followed: a 302 gives a failed result with
      // "302".
      co_return deleted >= 200 && deleted < 300 ? Result::Succeed() : Result::Failed(GetStatusName(deleted));
    }
    if (status != 301 && status != 302 && status != 303 && status != 307)
      co_return Result::Failed(GetStatusName(status));
    std::string next = probe->GetResponseHeader("Location").value_or("");
    if (next.starts_with('/') && !next.starts_with("//")) next = server + next;
    // The login is for this server alone.
    if (next.substr(0, GetPathRange(next).first) != server)
      throw rt::InvalidOperationException("the server names another one: " + next);
    url = next;
  }
  // Like the throw above, this ends in the Catch around Delete, and its message becomes that of
  // the failed result.
  throw rt::InvalidOperationException("the server goes on naming other places");
}

rt::Task<Result> List(std::string url, std::string authorization) {
  rt::Log("GetFileFromUrl start:" + url);
  const auto text = rt::New<rt::DownloadBuffer>();
  const int status = (co_await Ask("PROPFIND", url, authorization, "1", text))->GetResponseCode();
  // 207, Multi-Status, is WebDAV's usual answer to PROPFIND. Other codes are reported as digits
  // here, not by name: "404", not "NotFound".
  if (status != 200 && status != 207) co_return Result::Failed(std::to_string(status));
  rt::Log("GetFileFromUrl:" + text->GetText());
  co_return Result::Succeed();
}

rt::Task<Answer> Fetch(std::string url, const char* step, rt::Ref<rt::DownloadHandler> handler) {
  rt::Log("GetFileFromUrl start:" + url);
  // The shared download account is read at this point, so a later SetDownloadAccount does not
  // change a request under way.
  const Answer answer =
      co_await Ask("POST", url, GetAuth(downloadAccount.userName, downloadAccount.password), "1", handler);
  rt::Log(step + std::to_string(answer->GetResponseCode()));
  // Ask lets error statuses through, but a download needs real content. Whatever the request does
  // not count as success throws, and Catch makes it a failed result.
  if (answer->GetResult() != rt::WebResult::Success) throw rt::IOException(answer->GetError());
  co_return answer;
}

rt::Task<Result> FetchFile(std::string url, std::string filePath) {
  co_await Fetch(url, "downloadFile 111:", rt::New<rt::DownloadFile>(filePath));
  rt::Log("downloadFile 222:");
  co_return Result::Succeed();
}

rt::Task<Result> FetchText(std::string url) {
  const auto text = rt::New<rt::DownloadBuffer>();
  co_await Fetch(url, "GetFileFromUrl3 111:", text);
  rt::Log("GetFileFromUrl:" + text->GetText());
  // The second field is ErrorMessage, which holds the error after a failure. Callers must look at
  // Success before they take it for the text.
  co_return Result{true, text->GetText()};
}

}  // namespace

void WebDavClient::SetFtpAccount(Account account) {
  ftpAccount = {std::move(account.userName), std::move(account.password)};
}
void WebDavClient::SetDownloadAccount(Account account) { downloadAccount = std::move(account); }

rt::Task<Result> WebDavClient::UploadFileAsync(std::string path, std::string targetUrl, std::string username,
                                               std::string password) {
  if (!rt::File::Exists(path)) throw rt::FileNotFoundException(path);
  const std::string authorization = GetAuth(username, password);
  // Has to come before the parent is cut off below, which treats what follows the last slash as
  // the file's name.
  if (targetUrl.ends_with('/')) targetUrl += rt::EscapeUrl(rt::Path::GetFileName(path));
  const auto [start, end] = GetPathRange(targetUrl);
  const std::string parent = targetUrl.substr(0, std::max(start, targetUrl.rfind('/', end)));
  if (!co_await MakeCol(parent, authorization)) co_return Result::Failed("无法创建路径：" + targetUrl);
  co_return co_await Put(path, targetUrl, authorization);
}

rt::Task<Result> WebDavClient::UploadDirectoryAsync(std::string path, std::string targetUrl,
                                                    std::vector<std::string> excludeRegex, std::string username,
                                                    std::string password) {
  if (!rt::Directory::Exists(path)) throw rt::DirectoryNotFoundException(path);
  const std::string authorization = GetAuth(username, password);
  if (!path.ends_with('/') && !path.ends_with('\\')) {
    if (!targetUrl.ends_with('/')) targetUrl += '/';
    targetUrl += rt::EscapeUrl(rt::Path::GetFileName(path)) + "/";
  }
  if (!co_await MakeCol(targetUrl, authorization)) co_return Result::Failed("无法创建路径：" + targetUrl);
  co_return co_await PutFolder(path, targetUrl, std::move(excludeRegex), authorization, RecursiveDepth);
}

rt::Task<Result> WebDavClient::DeleteAsync(std::string url, std::string username, std::string password) {
  return Catch(Delete(std::move(url), GetAuth(username, password)), &rt::MessageOf);
}
rt::Task<Result> WebDavClient::GetFileFromUrl(std::string url, std::string username, std::string password) {
  return Catch(List(std::move(url), GetAuth(username, password)), &rt::ToText);
}
rt::Task<Result> WebDavClient::DownloadFile(std::string url, std::string filePath) {
  return Catch(FetchFile(std::move(url), std::move(filePath)), &rt::ToText);
}
rt::Task<Result> WebDavClient::GetContentFromUrl(std::string url) {
  return Catch(FetchText(std::move(url)), &rt::ToText);
}

std::vector<std::string> WebDavClient::GetFtpListDirectory(const std::string& url, bool isFullPath) {
  std::vector<std::string> names = ftpAccount.GetNames(url);
  if (isFullPath)
    for (std::string& name : names) name.insert(0, url.ends_with('/') ? url : url + "/");
  return names;
}

void WebDavClient::DownloadFtpFile(const std::string& ftpPath, const std::string& savePath,
                                   rt::Action<int, float> callback) {
  rt::Directory::Create(rt::Path::GetDirectoryName(savePath));
  // Asked before the worker starts, so a failure here reaches the caller as an exception and the
  // callback hears nothing.
  const int64_t size = ftpAccount.GetSize(ftpPath);
  // Runs on the worker, so it posts the callback to the main thread. The callback is held by value
  // because this function returns long before the download ends.
  auto tell = [callback](int code, float percent) {
    if (callback) rt::PostToMainThread([=] { callback(code, percent); });
  };
  // The client is copied, so a later SetFtpAccount does not touch a running download.
  rt::RunOnWorker([=, client = ftpAccount] {
    try {
      client.Download(ftpPath, savePath, [&](int64_t received) {
        // 512 of 2048 bytes give 25. A size of zero or less gives 100 and avoids the division.
        tell(1, size > 0 ? static_cast<float>(received) / static_cast<float>(size) * 100 : 100);
      });
      tell(5, 100);
    } catch (const std::exception& error) {
      rt::LogError(error.what());
      tell(-1, 0);
    }
  }).Forget();
}

}  // namespace Kestrum::Modules::WebDav
