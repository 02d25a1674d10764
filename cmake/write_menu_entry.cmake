# Writes the entry in the desktop's menu. It is known by the program's identifier, and names the program where it is
# installed: quoted first as an argument, then as a text of the entry.
string(REGEX REPLACE "[\"`$]" [[\\\\\0]] PROGRAM "${CMAKE_INSTALL_PREFIX}/lib/quelvane/quelvane")
string(REPLACE "%" "%%" PROGRAM "${PROGRAM}")
file(WRITE "$ENV{DESTDIR}${CMAKE_INSTALL_PREFIX}/share/applications/quelvane.desktop" "[Desktop Entry]
Type=Application
Name=Quelvane
GenericName=Antivirus
Comment=Finds harmful files and protects this computer
Exec=\"${PROGRAM}\"
Icon=quelvane
Categories=System;Security;
Keywords=antivirus;virus;malware;scan;protection;
")
