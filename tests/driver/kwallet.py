#!/usr/bin/python3
"""Stands in for KDE's wallet after login, for one item: it calls itself locked until a program has it unlocked, and
sometimes refuses a good question.

  kwallet.py open      the login opened it, so that asks the person nothing
  kwallet.py refused   it is open, but the person refuses it to this program; who asks again is found out, too
  kwallet.py closed    only the person can open it; whoever asks for that gets all they want, and is found out by it
"""
import sys

from gi.repository import Gio, GLib

INTERFACES = """<node>
  <interface name="org.freedesktop.Secret.Service">
    <method name="OpenSession">
      <arg type="s" direction="in"/><arg type="v" direction="in"/>
      <arg type="v" direction="out"/><arg type="o" direction="out"/>
    </method>
    <method name="ReadAlias"><arg type="s" direction="in"/><arg type="o" direction="out"/></method>
    <method name="SearchItems">
      <arg type="a{ss}" direction="in"/><arg type="ao" direction="out"/><arg type="ao" direction="out"/>
    </method>
    <method name="Unlock"><arg type="ao" direction="in"/><arg type="ao" direction="out"/><arg type="o" direction="out"/></method>
  </interface>
  <interface name="org.freedesktop.Secret.Collection">
    <method name="CreateItem">
      <arg type="a{sv}" direction="in"/><arg type="(oayays)" direction="in"/><arg type="b" direction="in"/>
      <arg type="o" direction="out"/><arg type="o" direction="out"/>
    </method>
    <property name="Label" type="s" access="read"/><property name="Locked" type="b" access="read"/>
  </interface>
  <interface name="org.freedesktop.Secret.Item">
    <method name="GetSecret"><arg type="o" direction="in"/><arg type="(oayays)" direction="out"/></method>
    <property name="Locked" type="b" access="read"/><property name="Created" type="t" access="read"/>
  </interface>
  <interface name="org.freedesktop.Secret.Prompt">
    <method name="Prompt"><arg type="s" direction="in"/></method>
    <signal name="Completed"><arg type="b"/><arg type="v"/></signal>
  </interface>
  <interface name="org.kde.KWallet">
    <method name="isOpen"><arg type="s" direction="in"/><arg type="b" direction="out"/></method>
  </interface>
</node>"""
SERVICE = "/org/freedesktop/secrets"
WALLET, ITEM, PROMPT = SERVICE + "/collection/kdewallet", SERVICE + "/collection/kdewallet/0", SERVICE + "/prompt/p0"

bus = Gio.bus_get_sync(Gio.BusType.SESSION)
locked = True
secret = None
has_refused = False
is_refused = sys.argv[1] == "refused"


def on_call(_bus, _sender, _path, _interface, method, arguments, invocation):
    global locked, secret, has_refused, is_refused
    if method == "OpenSession" and not has_refused:
        has_refused = True
        return invocation.return_dbus_error("org.freedesktop.DBus.Error.InvalidArgs", "Client public key size is invalid")
    if method == "OpenSession" and arguments[0] != "plain":
        return invocation.return_dbus_error("org.freedesktop.DBus.Error.NotSupported", "only plain")
    if method == "CreateItem":
        secret = arguments[1]
    if method == "Prompt":
        locked = dismissed = is_refused
        is_refused = False
        unlocked = GLib.Variant("v", GLib.Variant("ao", [] if dismissed else [WALLET]))
        bus.emit_signal(None, PROMPT, "org.freedesktop.Secret.Prompt", "Completed",
                        GLib.Variant.new_tuple(GLib.Variant("b", dismissed), unlocked))
    found = [ITEM] if secret and not locked else []
    answers = {
        "OpenSession": lambda: GLib.Variant("(vo)", (GLib.Variant("s", ""), SERVICE + "/session/0")),
        "ReadAlias": lambda: GLib.Variant("(o)", (WALLET,)),
        "SearchItems": lambda: GLib.Variant("(aoao)", (found, [])),
        "Unlock": lambda: GLib.Variant("(aoo)", ([], PROMPT)),
        "CreateItem": lambda: GLib.Variant("(oo)", (ITEM, "/")),
        "GetSecret": lambda: GLib.Variant("((oayays))", (secret,)),
        "isOpen": lambda: GLib.Variant("(b)", (arguments[0] == "kdewallet" and sys.argv[1] != "closed",)),
    }
    invocation.return_value(answers[method]() if method in answers else None)


def on_property(_bus, _sender, _path, _interface, name):
    return {"Label": GLib.Variant("s", "kdewallet"), "Locked": GLib.Variant("b", locked), "Created": GLib.Variant("t", 0)}[name]


for path, interface in zip([SERVICE, WALLET, ITEM, PROMPT, "/modules/kwalletd5"], Gio.DBusNodeInfo.new_for_xml(INTERFACES).interfaces):
    bus.register_object(path, interface, on_call, on_property, None)
Gio.bus_own_name_on_connection(bus, "org.freedesktop.secrets", Gio.BusNameOwnerFlags.NONE, None, None)
GLib.MainLoop().run()
