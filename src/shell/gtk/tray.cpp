/*
 * Offers the icon and its menu as objects on the session bus, and reports clicks, menu choices and
 * whether a panel shows the icon. The constructor prepares the picture and an empty menu at once,
 * but the bus comes later through session_bus::with(), and appear_on() then registers the objects
 * and starts listening. Until that moment bus_ and menu_server_ are null, and set_picture() and
 * set_menu() only store what will be served afterwards. Whenever the watcher gains an owner,
 * join_watcher() registers the icon with it and asks for panels, and the answer ends in
 * reports_.shown.
 */
#include "shell/gtk/tray.h"

#include <algorithm>

#include "shell/gtk/session_bus.h"
#include "shell/tray_pictures.h"

namespace shell {

namespace {

// Serves both as the watcher's name on the bus and as the name of its interface.
constexpr const char* kWatcher = "org.kde.StatusNotifierWatcher";
constexpr const char* kWatcherPath = "/StatusNotifierWatcher";
constexpr const char* kIcon = "org.kde.StatusNotifierItem";
constexpr const char* kIconPath = "/StatusNotifierItem";
// The menu server listens here and the "Menu" property tells panels this path, so both must use
// the same constant.
constexpr const char* kMenuPath = "/StatusNotifierItem/Menu";

// GDBus checks incoming calls and property reads against this text, so a member left out here
// never reaches on_method() or property(). The types must agree with the values that property()
// builds.
constexpr const char* kDescription = R"xml(
<node>
  <interface name="org.kde.StatusNotifierItem">
    <property name="Category" type="s" access="read"/>
    <property name="Id" type="s" access="read"/>
    <property name="Title" type="s" access="read"/>
    <property name="Status" type="s" access="read"/>
    <property name="IconName" type="s" access="read"/>
    <property name="IconPixmap" type="a(iiay)" access="read"/>
    <property name="ToolTip" type="(sa(iiay)ss)" access="read"/>
    <property name="ItemIsMenu" type="b" access="read"/>
    <property name="Menu" type="o" access="read"/>
    <method name="Activate"><arg name="x" type="i"/><arg name="y" type="i"/></method>
    <method name="SecondaryActivate"><arg name="x" type="i"/><arg name="y" type="i"/></method>
    <method name="ContextMenu"><arg name="x" type="i"/><arg name="y" type="i"/></method>
    <method name="Scroll"><arg name="delta" type="i"/><arg name="orientation" type="s"/></method>
    <signal name="NewIcon"/>
  </interface>
</node>
)xml";

// Parsed once and kept for the life of the process, because the returned interface belongs to the
// node.
GDBusInterfaceInfo* description() {
  static GDBusNodeInfo* const node = g_dbus_node_info_new_for_xml(kDescription, nullptr);
  return node->interfaces[0];
}

}  // namespace

Tray::Tray(const TraySettings& settings, Reports reports)
    : settings_(settings), reports_(std::move(reports)), menu_(dbusmenu_menuitem_new()) {
  // Runs while bus_ is still null, so it stores the pixels without sending a signal.
  set_picture(tray_picture(32));
  session_bus::with([this](GDBusConnection* bus) { appear_on(bus); });
}

// Without a bus nothing was registered, and the three ids are still 0. The connection itself is
// not released here, since session_bus::with() keeps it open.
Tray::~Tray() {
  if (bus_ == nullptr) return;
  g_bus_unwatch_name(watcher_);
  g_dbus_connection_signal_unsubscribe(bus_, panels_);
  g_dbus_connection_unregister_object(bus_, object_);
}

void Tray::set_picture(Picture picture) {
  side_ = picture.side;
  pixels_.assign(picture.pixels.begin(), picture.pixels.end());
  // Moves the last byte of each pixel to the front, from red, green, blue, alpha to alpha, red,
  // green, blue: 10, 20, 30, 255 becomes 255, 10, 20, 30. The bound leaves an incomplete last
  // pixel untouched.
  for (std::size_t pixel = 0; pixel + 4 <= pixels_.size(); pixel += 4) {
    // The end is written as an address plus 4 because indexing pixel + 4 would step outside the
    // vector at the last pixel.
    std::rotate(&pixels_[pixel], &pixels_[pixel + 3], &pixels_[pixel] + 4);
  }
  // The signal carries no picture; it tells panels to read "IconPixmap" again, so pixels_ must be
  // complete before it is sent.
  if (bus_ != nullptr)
    g_dbus_connection_emit_signal(bus_, nullptr, kIconPath, kIcon, "NewIcon", nullptr, nullptr);
}

// Builds a new root each time instead of changing the old one. Before the bus is there the root
// just waits in menu_, and appear_on() hands it to the server.
void Tray::set_menu(const std::vector<MenuItem>& items) {
  menu_.reset(dbusmenu_menuitem_new());
  for (const auto& [id, label] : items) {
    const Owned<DbusmenuMenuitem> item(dbusmenu_menuitem_new());
    dbusmenu_menuitem_property_set(item.get(), DBUSMENU_MENUITEM_PROP_LABEL, label.c_str());
    const auto chosen = [](DbusmenuMenuitem* item, guint, gpointer self) {
      const auto* id = static_cast<const std::string*>(g_object_get_data(G_OBJECT(item), "id"));
      static_cast<Tray*>(self)->reports_.menu(*id);
    };
    // The item owns its own copy of the id and deletes it when it goes, so a later choice does not
    // depend on `items`.
    g_object_set_data_full(G_OBJECT(item.get()), "id", new std::string(id),
                           [](gpointer id) { delete static_cast<std::string*>(id); });
    g_signal_connect(item.get(), DBUSMENU_MENUITEM_SIGNAL_ITEM_ACTIVATED, G_CALLBACK(+chosen), this);
    // The root takes its own reference to the child, so `item` may drop its one at the end of the
    // round.
    dbusmenu_menuitem_child_append(menu_.get(), item.get());
  }
  if (menu_server_ != nullptr) dbusmenu_server_set_root(menu_server_.get(), menu_.get());
}

// The icon and the menu are served before the watcher is looked for, so that a panel which hears
// of the icon can read both straight away.
void Tray::appear_on(GDBusConnection* bus) {
  bus_ = bus;
  static constexpr GDBusInterfaceVTable kAnswers = {
      .method_call =
          [](GDBusConnection*, const char*, const char*, const char*, const char* method, GVariant*,
             GDBusMethodInvocation* call, gpointer self) {
            static_cast<Tray*>(self)->on_method(method);
            // Each call gets an empty reply, also "Scroll", which on_method() ignores; without one
            // the caller would wait until its timeout.
            g_dbus_method_invocation_return_value(call, nullptr);
          },
      .get_property = [](GDBusConnection*, const char*, const char*, const char*, const char* name, GError**,
                         gpointer self) { return static_cast<const Tray*>(self)->property(name); },
      .set_property = nullptr,
      .padding = {}};
  object_ =
      g_dbus_connection_register_object(bus, kIconPath, description(), &kAnswers, this, nullptr, nullptr);
  menu_server_.reset(dbusmenu_server_new(kMenuPath));
  dbusmenu_server_set_root(menu_server_.get(), menu_.get());

  const auto on_signal = [](GDBusConnection*, const char*, const char*, const char*, const char* signal,
                            GVariant*, gpointer self) {
    // Matches the signals about panels coming and going, and passes over those about other
    // programs' icons. The state is asked for anew because one panel leaving does not mean that
    // none is left.
    if (std::string_view(signal).starts_with("StatusNotifierHost"))
      static_cast<Tray*>(self)->ask_for_panels();
  };
  panels_ = g_dbus_connection_signal_subscribe(bus, kWatcher, kWatcher, nullptr, kWatcherPath, nullptr,
                                               G_DBUS_SIGNAL_FLAGS_NONE, on_signal, this, nullptr);
  const auto on_watcher = [](GDBusConnection*, const char*, const char*, gpointer self) {
    static_cast<Tray*>(self)->join_watcher();
  };
  const auto on_no_watcher = [](GDBusConnection*, const char*, gpointer self) {
    static_cast<Tray*>(self)->reports_.shown(false);
  };
  // GDBus calls one of the two handlers soon after this for the present state too, so a watcher
  // that was already running is joined, and a missing one is reported as not shown.
  watcher_ = g_bus_watch_name_on_connection(bus, kWatcher, G_BUS_NAME_WATCHER_FLAGS_NONE, on_watcher,
                                            on_no_watcher, this, nullptr);
}

/// Registered by a name on the bus instead, GNOME's extension sometimes loses the icon.
void Tray::join_watcher() {
  // Sent without a callback, so a refusal goes unnoticed here; what is reported rests on the
  // question about panels alone.
  g_dbus_connection_call(bus_, kWatcher, kWatcherPath, kWatcher, "RegisterStatusNotifierItem",
                         g_variant_new("(s)", kIconPath), nullptr, G_DBUS_CALL_FLAGS_NONE, -1, nullptr,
                         nullptr, nullptr);
  ask_for_panels();
}

/// The watcher only keeps a list; it is panels that show the icons on it, and there may be none.
void Tray::ask_for_panels() {
  const auto answered = [](GObject* bus, GAsyncResult* result, gpointer self) {
    // The call demands a reply of type "(v)", so any other shape arrives as an error, and an error
    // leaves `answer` null. That counts as no panel.
    const OwnedVariant answer(g_dbus_connection_call_finish(G_DBUS_CONNECTION(bus), result, nullptr));
    GVariant* there_is_one = nullptr;
    if (answer != nullptr) g_variant_get(answer.get(), "(v)", &there_is_one);
    const OwnedVariant owned(there_is_one);
    // The variant may hold any type, so it is checked before it is read as a boolean.
    static_cast<Tray*>(self)->reports_.shown(there_is_one != nullptr &&
                                             g_variant_is_of_type(there_is_one, G_VARIANT_TYPE_BOOLEAN) &&
                                             g_variant_get_boolean(there_is_one));
  };
  g_dbus_connection_call(bus_, kWatcher, kWatcherPath, "org.freedesktop.DBus.Properties", "Get",
                         g_variant_new("(ss)", kWatcher, "IsStatusNotifierHostRegistered"),
                         G_VARIANT_TYPE("(v)"), G_DBUS_CALL_FLAGS_NONE, -1, nullptr, answered, this);
}

// The values are returned with floating references, which GDBus takes over when it sends the
// reply.
GVariant* Tray::property(std::string_view name) const {
  if (name == "Category") return g_variant_new_string("SystemServices");
  if (name == "Id") return g_variant_new_string(settings_.id.c_str());
  if (name == "Title") return g_variant_new_string(settings_.tooltip.c_str());
  if (name == "Status") return g_variant_new_string("Active");
  if (name == "IconPixmap") {
    GVariant* pixels = g_variant_new_fixed_array(G_VARIANT_TYPE_BYTE, pixels_.data(), pixels_.size(), 1);
    // The picture is square, so its side stands for width and height: a side of 2 gives one entry
    // of 2, 2 and 16 bytes. The @ places the byte array in the result as it is, and takes over its
    // floating reference.
    return g_variant_new_parsed("[(%i, %i, %@ay)]", side_, side_, pixels);
  }
  if (name == "ToolTip") {
    // An empty array shows no element type, so it must be spelled out. The tooltip goes in as a
    // value and is not parsed, so quotes in it do no harm.
    return g_variant_new_parsed("('', @a(iiay) [], %s, '')", settings_.tooltip.c_str());
  }
  // Tells panels that a plain click is to activate the icon, not just open its menu.
  if (name == "ItemIsMenu") return g_variant_new_boolean(FALSE);
  if (name == "Menu") return g_variant_new_object_path(kMenuPath);
  return g_variant_new_string("");  // IconName
}

// The screen position that comes with a click is dropped before this point. Names not listed here
// do nothing.
void Tray::on_method(std::string_view method) {
  if (method == "Activate") reports_.click(MouseButton::Left);
  if (method == "SecondaryActivate") reports_.click(MouseButton::Middle);
  if (method == "ContextMenu") reports_.click(MouseButton::Right);
}

}  // namespace shell
