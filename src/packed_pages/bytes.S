  .section .rodata
  .global quelvane_pages_start
quelvane_pages_start:
  .incbin "pages.bin"
  .section .note.GNU-stack, "", %progbits
