#include "platform/connection_owners.h"

#include <cerrno>
#include <linux/inet_diag.h>
#include <linux/netlink.h>
#include <linux/sock_diag.h>
#include <netinet/in.h>
#include <optional>
#include <sys/socket.h>

#include "platform/accounts.h"

namespace platform {

namespace {

sockaddr_in address_of(const OpenFile& socket, decltype(::getsockname) which_end) {
  sockaddr_in address{};
  socklen_t size = sizeof address;
  if (which_end(socket.number(), reinterpret_cast<sockaddr*>(&address), &size) != 0) return {};
  return address;
}

/// What the system knows of the socket with these two ends. It is asked for this one alone: its list of all
/// connections in /proc/net/tcp takes the longer to read, the more of them somebody opens. A socket for IPv6
/// that speaks IPv4 is found as well.
std::optional<inet_diag_msg> find_socket(const OpenFile& questions, const sockaddr_in& own_end,
                                         const sockaddr_in& other_end) {
  struct {
    nlmsghdr header{};
    inet_diag_req_v2 wanted{};
  } question;
  question.header.nlmsg_len = sizeof question;
  question.header.nlmsg_type = SOCK_DIAG_BY_FAMILY;
  question.header.nlmsg_flags = NLM_F_REQUEST;
  question.wanted.sdiag_family = AF_INET;
  question.wanted.sdiag_protocol = IPPROTO_TCP;
  question.wanted.idiag_states = ~0U;
  question.wanted.id = {.idiag_sport = own_end.sin_port,
                        .idiag_dport = other_end.sin_port,
                        .idiag_src = {own_end.sin_addr.s_addr},
                        .idiag_dst = {other_end.sin_addr.s_addr},
                        .idiag_if = 0,
                        .idiag_cookie = {INET_DIAG_NOCOOKIE, INET_DIAG_NOCOOKIE}};
  struct {
    nlmsghdr header{};
    inet_diag_msg found{};
    char more[4096];
  } answer;
  // The system answers before the first call returns.
  if (::send(questions.number(), &question, sizeof question, 0) < 0) return std::nullopt;
  const ssize_t size = ::recv(questions.number(), &answer, sizeof answer, MSG_DONTWAIT);
  const bool is_found = size >= static_cast<ssize_t>(sizeof answer.header + sizeof answer.found) &&
                        answer.header.nlmsg_type == SOCK_DIAG_BY_FAMILY;
  return is_found ? std::optional(answer.found) : std::nullopt;
}

}  // namespace

Result<ConnectionOwners> ConnectionOwners::open(const OpenFile& listening) {
  OpenFile questions = TRY(files::opened(::socket(AF_NETLINK, SOCK_RAW | SOCK_CLOEXEC, NETLINK_SOCK_DIAG)));
  if (!find_socket(questions, address_of(listening, ::getsockname), {})) return error::io(EOPNOTSUPP);
  return ConnectionOwners(std::move(questions));
}

bool ConnectionOwners::is_persons(const OpenFile& connection) const {
  const auto found =
      find_socket(questions_, address_of(connection, ::getpeername), address_of(connection, ::getsockname));
  // A socket that no program holds any more has no number, and seems to be root's.
  return found && found->idiag_inode != 0 && found->idiag_uid == own_account();
}

}  // namespace platform
