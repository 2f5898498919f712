; What launcher and installer say, in the language of Windows. The first one is for all others.

!macro Say NAME ENGLISH PORTUGUESE SPANISH
  LangString ${NAME} ${LANG_ENGLISH} `${ENGLISH}`
  LangString ${NAME} ${LANG_PORTUGUESEBR} `${PORTUGUESE}`
  LangString ${NAME} ${LANG_SPANISH} `${SPANISH}`
!macroend
!define Say "!insertmacro Say"
