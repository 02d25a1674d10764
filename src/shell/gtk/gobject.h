#pragma once

#include <glib-object.h>
#include <memory>

namespace shell {

struct Unref {
  void operator()(gpointer object) const { g_object_unref(object); }
};

/// A reference to a GObject that is given back with its owner.
template <class Object>
using Owned = std::unique_ptr<Object, Unref>;

struct FreeError {
  void operator()(GError* error) const { g_error_free(error); }
};
using OwnedError = std::unique_ptr<GError, FreeError>;

struct FreeText {
  void operator()(char* text) const { g_free(text); }
};
using OwnedText = std::unique_ptr<char, FreeText>;

struct FreeVariant {
  void operator()(GVariant* value) const { g_variant_unref(value); }
};
using OwnedVariant = std::unique_ptr<GVariant, FreeVariant>;

template <auto method>
struct SignalHandler;

template <class Self, class Answer, class... Arguments, Answer (Self::*method)(Arguments...)>
struct SignalHandler<method> {
  static Answer call(gpointer, Arguments... arguments, gpointer self) {
    return (static_cast<Self*>(self)->*method)(arguments...);
  }
};

/// Has a signal call a method with the signal's own parameters, the sender left out. `self` must outlive the
/// sender:
///
///   connect<&MainWindow::close_requested>(window, "delete-event", this);
template <auto method, class Self>
void connect(gpointer sender, const char* signal, Self* self) {
  g_signal_connect(sender, signal, G_CALLBACK(&SignalHandler<method>::call), self);
}

}  // namespace shell
