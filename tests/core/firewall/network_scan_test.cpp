#include "firewall/network_scan.h"

#include <gtest/gtest.h>

#include "private_network.h"

namespace firewall {

namespace {

TEST(NetworkScan, GuessesTheKindOfADevice) {
  for (const auto& [open, type] :
       std::vector<std::pair<std::set<int>, std::string>>{{{22, 80}, "Web Device"},
                                                          {{22}, "Server/IoT"},
                                                          {{3389, 80}, "Windows PC"},
                                                          {{443, 139}, "Network Storage (NAS)"},
                                                          {{80, 53}, "Router/Gateway"},
                                                          {{5900}, "VNC Device"},
                                                          {{445}, "Windows/Samba Device"},
                                                          {{3306}, "Network Device"},
                                                          {{}, "Unknown Device"}}) {
    EXPECT_EQ(device_type(open), type);
  }
}

TEST(NetworkScan, FindsWhoAnswersAndEndsWhenItIsStopped) {
  run_in_private_network([](PrivateNetwork&) {
    EXPECT_EQ(local_ip().error().message, "Could not determine local IP");
    EXPECT_EQ(scan_network({}).error().message, "Could not determine local IP");

    // Every address of the network is ours, so that those without a listener refuse at once.
    PrivateNetwork::shell("ip route add default via 10.9.8.2; ip route add local 10.9.8.0/24 dev lo");
    const OpenFile listening[] = {sockets::listen("10.9.8.7", 443), sockets::listen("10.9.8.7", 445),
                                  sockets::listen("10.9.8.9", 8080), sockets::listen("10.9.8.1", 21)};
    const NetworkScanResult found = scan_network({}).value();
    EXPECT_EQ(found.local_ip, "10.9.8.1");
    EXPECT_EQ(found.subnet, "10.9.8.0/24");
    ASSERT_EQ(found.devices.size(), 2U);  // 8080 alone is no sign of life
    EXPECT_EQ(record::write(found.devices[0]),
              R"({"ip":"10.9.8.1","hostname":null,"open_ports":[{"port":21,"service":"FTP","open":true}],)"
              R"("device_type":"This Device","is_local":true})");
    EXPECT_EQ(found.devices[1].open_ports.size(), 2U);
    EXPECT_EQ(found.devices[1].device_type, "Network Storage (NAS)");

    std::stop_source stop;
    stop.request_stop();
    EXPECT_FALSE(scan_network(stop.get_token()).ok());
  });
}

}  // namespace

}  // namespace firewall
