#pragma once

#include <chrono>

#include "base/ip_address.h"

/// Whether somebody takes connections at this IPv4 address. Waits at most `longest`.
bool is_open_port(const SocketAddress& address, std::chrono::milliseconds longest);
