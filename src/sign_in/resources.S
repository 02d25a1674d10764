  .section .rodata
  .global quelvane_sign_in_page, quelvane_sign_in_page_end
quelvane_sign_in_page:
  .incbin "sign_in/page.html"
quelvane_sign_in_page_end:
  .global quelvane_sign_in_icon, quelvane_sign_in_icon_end
quelvane_sign_in_icon:
  .incbin "sign_in/icon.png"
quelvane_sign_in_icon_end:
  .global quelvane_sign_in_logo, quelvane_sign_in_logo_end
quelvane_sign_in_logo:
  .incbin "sign_in/logo.png"
quelvane_sign_in_logo_end:
  .section .note.GNU-stack, "", %progbits
