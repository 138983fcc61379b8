#pragma once
#include <string>
#include <vector>

#include "engine/core/Delegate.h"
#include "engine/tasks/Task.h"

namespace Kestrum::Modules::WebDav {

struct Account {
  std::string userName, password;
};

// Moves files to and from a WebDAV server, and from an FTP server. Main thread only.
//
//   auto result = co_await WebDavClient::UploadDirectoryAsync("data/pack", "https://host/base/", {"\\.meta$"}, user,
//   word); if (!result.Success) Show(result.ErrorMessage);
class WebDavClient {
 public:
  struct Result {
    bool Success = false;
    std::string ErrorMessage;
    static Result Succeed() { return {true, ""}; }
    static Result Failed(std::string msg) { return {false, std::move(msg)}; }
  };
  static constexpr int RecursiveDepth = 10;  // how many levels of folders an upload enters

  // The accounts of the operations that take none. Both are empty until they are set.
  static void SetFtpAccount(Account account);
  static void SetDownloadAccount(Account account);

  // These throw for a local file or folder that is not there, and when the network fails. Folders that the server lacks
  // are made. A target that ends with "/" gets the file's name; a folder's name is added unless `path` ends with "/".
  static rt::Task<Result> UploadFileAsync(std::string path, std::string targetUrl, std::string username,
                                          std::string password);
  // Leaves out files in whose path one of the expressions finds something. Stops at the first failure.
  static rt::Task<Result> UploadDirectoryAsync(std::string path, std::string targetUrl,
                                               std::vector<std::string> excludeRegex, std::string username,
                                               std::string password);
  // What is not there counts as deleted.
  static rt::Task<Result> DeleteAsync(std::string url, std::string username, std::string password);
  // Writes the server's listing into the log.
  static rt::Task<Result> GetFileFromUrl(std::string url, std::string username, std::string password);
  static rt::Task<Result> DownloadFile(std::string url, std::string filePath);
  // The text is in the result's message.
  static rt::Task<Result> GetContentFromUrl(std::string url);

  // Sleeps until the server has answered; throws what goes wrong.
  static std::vector<std::string> GetFtpListDirectory(const std::string& url, bool isFullPath);
  // Throws when the server cannot be asked for the size. The callback gets (1, percent) on the way, and at the end
  // (5, 100), or (-1, 0) after a failure.
  static void DownloadFtpFile(const std::string& ftpPath, const std::string& savePath, rt::Action<int, float> callback);
};

}  // namespace Kestrum::Modules::WebDav
