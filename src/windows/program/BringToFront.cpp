/*
 * Brings a window forward in two ways: first by Qt's own calls, then, where Qt runs on X11, by a
 * message to the window manager that names a taskbar as the sender.
 */
#include "windows/program/BringToFront.h"

#include <xcb/xcb.h>

#include <QGuiApplication>
#include <QWidget>
#include <cstdlib>
#include <memory>

namespace {

// As a taskbar asks for it, whose wish counts at any time.
void activateAsTaskbar(xcb_connection_t* server, WId window) {
  constexpr char kMessage[] = "_NET_ACTIVE_WINDOW";
  constexpr quint32 kFromTaskbar = 2;
  // The length leaves out the closing zero: 18 of 19 bytes.
  const auto asked = xcb_intern_atom(server, false, sizeof kMessage - 1, kMessage);
  const std::unique_ptr<xcb_intern_atom_reply_t, decltype(&std::free)> message(
      xcb_intern_atom_reply(server, asked, nullptr), &std::free);
  // Without the atom no message can be made, and Qt's own request has to do.
  if (!message) return;
  const xcb_client_message_event_t event{.response_type = XCB_CLIENT_MESSAGE,
                                         .format = 32,
                                         .window = xcb_window_t(window),
                                         .type = message->atom,
                                         .data = {.data32 = {kFromTaskbar}}};
  // Sent to the root window, where the window manager listens.
  xcb_send_event(server, false, xcb_setup_roots_iterator(xcb_get_setup(server)).data->root,
                 XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY | XCB_EVENT_MASK_SUBSTRUCTURE_REDIRECT,
                 reinterpret_cast<const char*>(&event));
  // xcb collects requests; unflushed, this one could wait there.
  xcb_flush(server);
}

}  // namespace

void bringToFront(QWidget* window) {
  window->setWindowState(window->windowState() & ~Qt::WindowMinimized);
  window->show();
  window->raise();
  window->activateWindow();
  // Null on other platforms, such as Wayland.
  if (const auto* x11 = qGuiApp->nativeInterface<QNativeInterface::QX11Application>())
    activateAsTaskbar(x11->connection(), window->winId());
}
