/*
 * Checks which TCP ports count as open to others: first with real sockets in a private network,
 * then with a written table under another root folder.
 */
#include "platform/listening_ports.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "private_folder.h"
#include "private_network.h"

namespace {

using platform::ports_open_to_others;
using testing::ElementsAre;

TEST(ListeningPorts, AreThoseThatOthersReach) {
  run_in_private_network([](PrivateNetwork& network) {
    const auto neighbours = network.as_neighbour([] { return sockets::listen("10.9.8.2", 23); });
    std::vector<OpenFile> listening;
    // The first four are loopback addresses, one of them an IPv4 address written as IPv6, so 5900,
    // 53, 631 and 80 are missing below. The other five come back in ascending order.
    for (const auto& [address, port] : {std::pair("127.0.0.1", 5900),
                                        {"127.0.0.53", 53},
                                        {"::1", 631},
                                        {"::ffff:127.0.0.1", 80},
                                        {"10.9.8.1", 22},
                                        {"0.0.0.0", 445},
                                        {"fd09::1", 1022},
                                        {"::", 1445},
                                        {"::ffff:10.9.8.1", 3389}}) {
      listening.push_back(sockets::listen(address, port));
    }
    // Neither the neighbour's port 23 nor this connection's own local port may be told, as nothing
    // listens on them here.
    const auto call = sockets::connect("10.9.8.2", 23);
    ASSERT_TRUE(call);
    EXPECT_THAT(ports_open_to_others().value(), ElementsAre(22, 445, 1022, 1445, 3389));
  });
}

TEST(ListeningPorts, AreUnknownWhereTheSystemTellsNothing) {
  const PrivateFolder root;
  EXPECT_FALSE(ports_open_to_others(root.path()).ok());
  const std::string head = "  sl  local_address rem_address   st\n";
  // Ports are hexadecimal in this table: 0016 is 22, and 0A is the state of a listening socket.
  // The second row breaks off and is passed over.
  put_file(root.path() / "proc/net/tcp", head + "   0: 00000000:0016 00000000:0000 0A\n   1: \n");
  EXPECT_THAT(ports_open_to_others(root.path()).value(), ElementsAre(22)) << "without IPv6";
}

}  // namespace
