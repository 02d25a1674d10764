  .section .rodata
  .global quelvane_tray_pictures
quelvane_tray_pictures:
  .incbin "tray_pictures.rgba"
  .section .note.GNU-stack, "", %progbits
