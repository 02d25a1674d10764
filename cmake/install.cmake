# What "cmake --install" puts where. ./install does it for one account.
install(TARGETS quelvane RUNTIME DESTINATION lib/quelvane)
install(FILES assets/mark.svg DESTINATION share/icons/hicolor/scalable/apps RENAME quelvane.svg)
install(SCRIPT cmake/write_menu_entry.cmake)
