#!/usr/bin/python3
"""Stands in for a desktop's tray, so that scenes can see and use the program's icon.

Needs a session bus (dbus-run-session) and python3-gi. Writes one JSON line for each icon that registers: its id, title,
tooltip, picture sizes and menu. Takes commands on standard input, one a line:

  click           clicks the newest icon with the left button
  choose LABEL    chooses an item of its menu
  show            writes the newest icon again
  leave           ends the tray, as when a panel crashes; `return` starts it anew
"""
import json
import sys

import gi

gi.require_version("Gio", "2.0")
from gi.repository import Gio, GLib  # noqa: E402

WATCHER = """<node><interface name="org.kde.StatusNotifierWatcher">
  <method name="RegisterStatusNotifierItem"><arg type="s" direction="in"/></method>
  <property name="IsStatusNotifierHostRegistered" type="b" access="read"/>
</interface></node>"""
ITEM = "org.kde.StatusNotifierItem"

bus = Gio.bus_get_sync(Gio.BusType.SESSION)
icons = []


def call(icon, path, interface, method, arguments):
    return bus.call_sync(icon, path, interface, method, arguments, None, Gio.DBusCallFlags.NONE, 3000, None).unpack()


def properties(icon):
    return call(icon, "/StatusNotifierItem", "org.freedesktop.DBus.Properties", "GetAll", GLib.Variant("(s)", (ITEM,)))[0]


def menu_items(icon):
    layout = GLib.Variant("(iias)", (0, -1, ["label"]))
    _, (_, _, children) = call(icon, properties(icon)["Menu"], "com.canonical.dbusmenu", "GetLayout", layout)
    return {values.get("label"): item for item, values, _ in children}


def describe(icon):
    seen = properties(icon)
    print(json.dumps({
        "id": seen["Id"],
        "title": seen["Title"],
        "tooltip": seen["ToolTip"][2],
        "pictures": [[width, height, len(pixels)] for width, height, pixels in seen["IconPixmap"]],
        "menu": list(menu_items(icon)),
    }), flush=True)


def on_call(_bus, _sender, _path, _interface, _method, arguments, invocation):
    icons.append(arguments.unpack()[0])
    invocation.return_value(None)
    GLib.idle_add(describe, icons[-1])


def own_name():
    return Gio.bus_own_name_on_connection(bus, "org.kde.StatusNotifierWatcher", Gio.BusNameOwnerFlags.NONE, None, None)


def on_command(source, _condition):
    global name
    command, _, label = source.readline().strip().partition(" ")
    if command == "click":
        call(icons[-1], "/StatusNotifierItem", ITEM, "Activate", GLib.Variant("(ii)", (0, 0)))
    elif command == "choose":
        event = GLib.Variant("(isvu)", (menu_items(icons[-1])[label], "clicked", GLib.Variant("i", 0), 0))
        call(icons[-1], properties(icons[-1])["Menu"], "com.canonical.dbusmenu", "Event", event)
    elif command == "show":
        describe(icons[-1])
    elif command == "leave":
        Gio.bus_unown_name(name)
    elif command == "return":
        name = own_name()
    else:
        loop.quit()
    return True


interface = Gio.DBusNodeInfo.new_for_xml(WATCHER).interfaces[0]
bus.register_object("/StatusNotifierWatcher", interface, on_call, lambda *_: GLib.Variant("b", True), None)
name = own_name()
GLib.io_add_watch(sys.stdin, GLib.IO_IN | GLib.IO_HUP, on_command)
loop = GLib.MainLoop()
loop.run()
