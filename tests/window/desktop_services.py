#!/usr/bin/python3
"""Stands in for a desktop's services, so that scenes can see and use what the program puts outside its window.

Needs a session bus (tools/with-desktop) and python3-gi. Writes one JSON line for each thing a person would see:

  {"icon": {...}}           a tray icon appeared: its id, title, tooltip, picture sizes and menu; null when it went
  {"notification": {...}}   its title and body as sent, and the size of its picture; its number is its place, from 1

Takes commands on standard input, one a line:

  click                     clicks the newest icon with the left button
  choose LABEL              chooses an item of its menu
  open NUMBER               clicks a notification
  leave, return             takes the tray away, as when a panel crashes, and brings it back
  prefer dark, prefer light changes the person's colour scheme
"""
import json
import sys

import gi

gi.require_version("Gio", "2.0")
from gi.repository import Gio, GLib  # noqa: E402

INTERFACES = """<node>
  <interface name="org.kde.StatusNotifierWatcher">
    <method name="RegisterStatusNotifierItem"><arg type="s" direction="in"/></method>
    <property name="IsStatusNotifierHostRegistered" type="b" access="read"/>
  </interface>
  <interface name="org.freedesktop.Notifications">
    <method name="Notify">
      <arg type="s" direction="in"/><arg type="u" direction="in"/><arg type="s" direction="in"/>
      <arg type="s" direction="in"/><arg type="s" direction="in"/><arg type="as" direction="in"/>
      <arg type="a{sv}" direction="in"/><arg type="i" direction="in"/><arg type="u" direction="out"/>
    </method>
    <signal name="ActionInvoked"><arg type="u"/><arg type="s"/></signal>
  </interface>
  <interface name="org.freedesktop.portal.Settings">
    <method name="Read"><arg type="s" direction="in"/><arg type="s" direction="in"/><arg type="v" direction="out"/></method>
    <signal name="SettingChanged"><arg type="s"/><arg type="s"/><arg type="v"/></signal>
  </interface>
</node>"""
NOTIFICATIONS = "/org/freedesktop/Notifications"
PORTAL = "/org/freedesktop/portal/desktop"
ITEM = "org.kde.StatusNotifierItem"

bus = Gio.bus_get_sync(Gio.BusType.SESSION)
icons = []
notifications = []
scheme = GLib.Variant("u", 0)


def show(kind, thing):
    print(json.dumps({kind: thing}, ensure_ascii=False), flush=True)


def call(icon, path, interface, method, arguments):
    return bus.call_sync(icon, path, interface, method, arguments, None, Gio.DBusCallFlags.NONE, 3000, None).unpack()


def properties(icon):
    return call(icon, "/StatusNotifierItem", "org.freedesktop.DBus.Properties", "GetAll", GLib.Variant("(s)", (ITEM,)))[0]


def menu_items(icon):
    layout = GLib.Variant("(iias)", (0, -1, ["label"]))
    _, (_, _, children) = call(icon, properties(icon)["Menu"], "com.canonical.dbusmenu", "GetLayout", layout)
    return {values.get("label"): item for item, values, _ in children}


def show_icon(icon):
    seen = properties(icon)
    pictures = [[width, height, len(pixels)] for width, height, pixels in seen["IconPixmap"]]
    show("icon", {"id": seen["Id"], "title": seen["Title"], "tooltip": seen["ToolTip"][2], "pictures": pictures,
                  "menu": list(menu_items(icon))})


def on_call(_bus, sender, _path, _interface, method, arguments, invocation):
    answer = None
    if method == "RegisterStatusNotifierItem":
        assert arguments.unpack() == ("/StatusNotifierItem",)
        icons.append(sender)
        GLib.idle_add(show_icon, sender)
        Gio.bus_watch_name_on_connection(bus, sender, Gio.BusNameWatcherFlags.NONE, None, lambda *_: show("icon", None))
    elif method == "Notify":
        _, _, _, title, body, actions, hints, _ = arguments.unpack()
        notifications.append(actions)
        show("notification", {"title": title, "body": body, "picture": hints["image-data"][:2]})
        answer = GLib.Variant("(u)", (len(notifications),))
    else:
        answer = GLib.Variant("(v)", (GLib.Variant("v", scheme),))
    invocation.return_value(answer)


def own(name):
    return Gio.bus_own_name_on_connection(bus, name, Gio.BusNameOwnerFlags.NONE, None, None)


def on_command(source, _condition):
    global tray, scheme
    command, _, what = source.readline().strip().partition(" ")
    if command == "click":
        call(icons[-1], "/StatusNotifierItem", ITEM, "Activate", GLib.Variant("(ii)", (0, 0)))
    elif command == "choose":
        event = GLib.Variant("(isvu)", (menu_items(icons[-1])[what], "clicked", GLib.Variant("i", 0), 0))
        call(icons[-1], properties(icons[-1])["Menu"], "com.canonical.dbusmenu", "Event", event)
    elif command == "open":
        click = notifications[int(what) - 1][0]
        bus.emit_signal(None, NOTIFICATIONS, "org.freedesktop.Notifications", "ActionInvoked",
                        GLib.Variant("(us)", (int(what), click)))
    elif command == "leave":
        Gio.bus_unown_name(tray)
    elif command == "return":
        tray = own("org.kde.StatusNotifierWatcher")
    elif command == "prefer":
        scheme = GLib.Variant("u", {"dark": 1, "light": 2}[what])
        change = GLib.Variant("(ssv)", ("org.freedesktop.appearance", "color-scheme", scheme))
        bus.emit_signal(None, PORTAL, "org.freedesktop.portal.Settings", "SettingChanged", change)
    else:
        loop.quit()
    return True


paths = ["/StatusNotifierWatcher", NOTIFICATIONS, PORTAL]
for path, interface in zip(paths, Gio.DBusNodeInfo.new_for_xml(INTERFACES).interfaces):
    bus.register_object(path, interface, on_call, lambda *_: GLib.Variant("b", True), None)
tray = own("org.kde.StatusNotifierWatcher")
own("org.freedesktop.Notifications")
own("org.freedesktop.portal.Desktop")
GLib.io_add_watch(sys.stdin, GLib.IO_IN | GLib.IO_HUP, on_command)
loop = GLib.MainLoop()
loop.run()
