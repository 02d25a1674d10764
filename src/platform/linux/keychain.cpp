#include "platform/keychain.h"

#include <atomic>
#include <chrono>
#include <fcntl.h>
#include <filesystem>
#include <libsecret/secret.h>
#include <sys/file.h>
#include <thread>

#include "base/files.h"

namespace platform {

namespace {

struct Free {
  void operator()(GHashTable* table) const { g_hash_table_unref(table); }
  void operator()(gpointer object) const { g_object_unref(object); }
};
/// What outlives a function; what ends with it is a g_autoptr.
template <class T>
using Owned = std::unique_ptr<T, Free>;

AppError refusal(GError* error) {
  if (error == nullptr) return error::config("it gave no reason");
  g_dbus_error_strip_remote_error(error);
  return error::config(error->message);
}

/// The service accepts two items of one name, so whoever adds looks first, and holds this lock meanwhile. All
/// processes of the session share it.
Result<OpenFile> lock_for_adding(const std::string& service, const std::stop_token& stop) {
  const std::filesystem::path folder = g_get_user_runtime_dir();
  TRY(files::create_folder(folder));
  OpenFile lock = TRY(files::opened(::open((folder / (service + ".keychain.lock")).c_str(),
                                           O_RDWR | O_CREAT | O_NOFOLLOW | O_CLOEXEC, 0600)));
  while (::flock(lock.number(), LOCK_EX | LOCK_NB) != 0) {
    if (errno != EWOULDBLOCK && errno != EINTR) return error::io(errno);
    if (stop.stop_requested()) return error::config("another process is using it");
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
  }
  return lock;
}

/// One visit to the Secret Service, for one item.
class Visit {
 public:
  Visit(const std::string& service, const std::string& account, std::atomic<bool>& may_unlock,
        std::stop_token stop)
      : may_unlock_(may_unlock),
        schema_{service.c_str(),
                SECRET_SCHEMA_NONE,
                {{"service", SECRET_SCHEMA_ATTRIBUTE_STRING}, {"account", SECRET_SCHEMA_ATTRIBUTE_STRING}}},
        attributes_(secret_attributes_build(&schema_, "service", service.c_str(), "account", account.c_str(),
                                            nullptr)),
        cancel_(std::move(stop), Cancel{cancellable_.get()}) {}

  Result<> open() {
    g_autoptr(GError) error = nullptr;
    g_autoptr(GDBusConnection) bus = g_bus_get_sync(G_BUS_TYPE_SESSION, cancellable_.get(), &error);
    if (bus == nullptr) return refusal(error);
    g_dbus_connection_set_exit_on_close(bus, FALSE);  // protection goes on when the bus ends
    service_.reset(secret_service_open_sync(SECRET_TYPE_SERVICE, nullptr, SECRET_SERVICE_OPEN_SESSION,
                                            cancellable_.get(), &error));
    if (service_ == nullptr) return refusal(error);
    unlock_what_is_open(bus);
    return {};
  }

  /// The library's own look-up asks the person to unlock, and then takes "no" for "no such item". So this
  /// searches without unlocking, and believes in "none" only where new items could be kept.
  Result<std::optional<std::string>> find() {
    g_autoptr(GError) error = nullptr;
    g_autolist(SecretItem) items = secret_service_search_sync(service_.get(), &schema_, attributes_.get(),
                                                              SECRET_SEARCH_ALL, cancellable_.get(), &error);
    if (error != nullptr) return refusal(error);
    if (SecretItem* item = oldest_open(items)) return content(item);
    if (items != nullptr) return error::config("it is locked");
    TRY(default_collection());
    return std::optional<std::string>();
  }

  Result<> create(const std::string& label, const std::string& secret) {
    const auto collection = TRY(default_collection());
    g_autoptr(GError) error = nullptr;
    g_autoptr(SecretValue) value =
        secret_value_new(secret.data(), static_cast<gssize>(secret.size()), "application/octet-stream");
    g_autoptr(SecretItem) created =
        secret_item_create_sync(collection.get(), &schema_, attributes_.get(), label.c_str(), value,
                                SECRET_ITEM_CREATE_NONE, cancellable_.get(), &error);
    if (created == nullptr) return refusal(error);
    return {};
  }

 private:
  struct Cancel {
    GCancellable* cancellable;
    void operator()() const { g_cancellable_cancel(cancellable); }
  };

  /// KDE's wallet calls itself locked until a program has it unlocked, also when the login opened it. Then it
  /// asks the person nothing, unless they want to be asked about each program. Who refuses is asked once.
  void unlock_what_is_open(GDBusConnection* bus) {
    const Owned<SecretCollection> collection = find_default_collection(nullptr);
    if (collection == nullptr || !secret_collection_get_locked(collection.get()) || !may_unlock_) return;
    g_autofree char* name = secret_collection_get_label(collection.get());
    if (name == nullptr) return;
    g_autoptr(GVariant) answer =
        g_dbus_connection_call_sync(bus, "org.freedesktop.secrets", "/modules/kwalletd5", "org.kde.KWallet",
                                    "isOpen", g_variant_new("(s)", name), G_VARIANT_TYPE("(b)"),
                                    G_DBUS_CALL_FLAGS_NONE, -1, cancellable_.get(), nullptr);
    gboolean is_open = FALSE;
    if (answer != nullptr) g_variant_get(answer, "(b)", &is_open);
    if (!is_open) return;
    g_autoptr(GList) wallets = g_list_append(nullptr, collection.get());
    g_autoptr(GError) error = nullptr;
    const int unlocked =
        secret_service_unlock_sync(service_.get(), wallets, cancellable_.get(), nullptr, &error);
    if (unlocked == 0 && error == nullptr) may_unlock_ = false;
  }

  /// Should there be two items after all, every process takes the same.
  static SecretItem* oldest_open(GList* items) {
    SecretItem* oldest = nullptr;
    for (GList* link = items; link != nullptr; link = link->next) {
      auto* item = static_cast<SecretItem*>(link->data);
      if (secret_item_get_locked(item)) continue;
      if (oldest == nullptr || secret_item_get_created(item) < secret_item_get_created(oldest)) oldest = item;
    }
    return oldest;
  }

  Result<std::optional<std::string>> content(SecretItem* item) {
    g_autoptr(GError) error = nullptr;
    if (!secret_item_load_secret_sync(item, cancellable_.get(), &error)) return refusal(error);
    g_autoptr(SecretValue) value = secret_item_get_secret(item);
    gsize size = 0;
    const char* bytes = value != nullptr ? secret_value_get(value, &size) : "";
    return std::optional(std::string(bytes, size));
  }

  Owned<SecretCollection> find_default_collection(GError** error) {
    return Owned<SecretCollection>(secret_collection_for_alias_sync(
        service_.get(), SECRET_COLLECTION_DEFAULT, SECRET_COLLECTION_NONE, cancellable_.get(), error));
  }

  /// Where new items go. A fresh account has none, and making one would ask the person for a password.
  Result<Owned<SecretCollection>> default_collection() {
    g_autoptr(GError) error = nullptr;
    Owned<SecretCollection> collection = find_default_collection(&error);
    if (error != nullptr) return refusal(error);
    if (collection == nullptr) return error::config("it is not set up for this account");
    if (secret_collection_get_locked(collection.get())) return error::config("it is locked");
    return collection;
  }

  std::atomic<bool>& may_unlock_;
  SecretSchema schema_;
  Owned<GHashTable> attributes_;
  Owned<SecretService> service_;
  Owned<GCancellable> cancellable_{g_cancellable_new()};
  std::stop_callback<Cancel> cancel_;
};

/// KDE's wallet can't read one in a hundred of the library's sessions, and then refuses a good question.
template <class Ask>
std::invoke_result_t<Ask> ask_again(const Ask& ask) {
  constexpr int kTries = 3;
  auto answer = ask();
  for (int tries = 1; !answer.ok() && tries < kTries; ++tries) answer = ask();
  return answer;
}

class SecretServiceKeychain : public Keychain {
 public:
  SecretServiceKeychain(std::string service, std::string label)
      : service_(std::move(service)), label_(std::move(label)) {}

  Result<std::optional<std::string>> read(const std::string& account, std::stop_token stop) override {
    return ask_again([&]() -> Result<std::optional<std::string>> {
      Visit visit(service_, account, may_unlock_, stop);
      TRY(visit.open());
      return visit.find();
    });
  }

  Result<bool> add(const std::string& account, const std::string& secret, std::stop_token stop) override {
    const OpenFile lock = TRY(lock_for_adding(service_, stop));
    return ask_again([&]() -> Result<bool> {
      Visit visit(service_, account, may_unlock_, stop);
      TRY(visit.open());
      if (TRY(visit.find())) return false;
      TRY(visit.create(label_, secret));
      return true;
    });
  }

 private:
  std::string service_;
  std::string label_;
  /// False once the person refused.
  std::atomic<bool> may_unlock_ = true;
};

}  // namespace

std::shared_ptr<Keychain> account_keychain(std::string service, std::string label) {
  return std::make_shared<SecretServiceKeychain>(std::move(service), std::move(label));
}

}  // namespace platform
