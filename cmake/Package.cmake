# What scripts/package.sh makes: a Debian package of all that is installed.
set(CPACK_GENERATOR DEB)
set(CPACK_PACKAGE_NAME folionix)
set(CPACK_PACKAGE_CONTACT "The Folionix developers")
set(CPACK_PACKAGE_DESCRIPTION_SUMMARY "Digital-asset manager with a catalog server")
set(CPACK_PACKAGE_DESCRIPTION
    "Catalogs folders of pictures, documents and media, to browse, search, edit, preview and export them, alone or on a
shared server.")
set(CPACK_PACKAGING_INSTALL_PREFIX /usr)
set(CPACK_STRIP_FILES ON)
set(CPACK_DEBIAN_FILE_NAME DEB-DEFAULT)
set(CPACK_DEBIAN_PACKAGE_SECTION graphics)
# The packages of linked libraries are found out by Debian's own tool, which has to know the program's.
set(CPACK_DEBIAN_PACKAGE_SHLIBDEPS ON)
set(CPACK_DEBIAN_PACKAGE_SHLIBDEPS_PRIVATE_DIRS ${FOLIONIX_BIN} ${FOLIONIX_BIN}/Components)
set(CPACK_DEBIAN_PACKAGE_DEPENDS
    "qt6-qpa-plugins, qt6-wayland, fonts-dejavu-core, shared-mime-info, poppler-utils, xdg-utils, dbus-bin")
set(CPACK_DEBIAN_PACKAGE_SUGGESTS "libreoffice-impress-nogui, python3-uno, default-jre-headless")
set(CPACK_DEBIAN_PACKAGE_CONTROL_EXTRA postinst prerm postrm)
list(TRANSFORM CPACK_DEBIAN_PACKAGE_CONTROL_EXTRA PREPEND ${PROJECT_SOURCE_DIR}/src/apps/server/setup/)
set(CPACK_DEBIAN_PACKAGE_CONTROL_STRICT_PERMISSION ON)
include(CPack)
