package com.orvid.pictara.usermanagement;

import com.orvid.pictara.GUID;
import com.orvid.pictara.NativeObject;
import com.orvid.pictara.PictaraSession;
import com.orvid.pictara.Server;
import com.orvid.pictara.utils.JPack;
import com.orvid.pictara.utils.Listeners;

/** The users, roles and settings of a server. */
public final class AuthenticationManager extends NativeObject {
  /** What happens to it. Called one event after the other. */
  public interface Listener {
    default void roleAdded(String name) {}

    default void roleUpdated(String name) {}

    default void roleDeleted(String name) {}

    default void roleRenamed(String name, String newName) {}

    default void userAdded(String name) {}

    default void userUpdated(String name) {}

    default void userDeleted(String name) {}

    default void fieldAdded(GUID id) {}

    default void fieldUpdated(GUID id) {}

    default void fieldDeleted(GUID id) {}
  }

  private static final Listeners<AuthenticationManager, Listener> LISTENERS = new Listeners<>();

  private AuthenticationManager(int peer) {
    super(peer);
  }

  @Override
  public native void finalizeNative();

  public native PictaraSession getPictaraSession();

  public static native AuthenticationManager getAuthenticationManager1(String server, String login, String password);

  public native GUID[] getFieldDefinitionGUIDsAsArray();

  public native byte[][] getFieldDefinitionsData();

  public native byte[] getFieldDefinitionData(GUID id);

  public native void deleteFieldDefinition1(GUID id);

  public native void saveFieldDefinition1(GUID id, byte[] data);

  public native byte[] getServerSettingsData();

  public native String[] getUserNamesAsArray();

  public native byte[][] getUsersData();

  public native byte[] getUserData(String name);

  public native void deleteUser1(String name);

  public native void saveUser1(String name, byte[] data);

  public native String[] getRoleNamesAsArray();

  public native byte[][] getRolesData();

  public native byte[] getRoleData(String name);

  public native void deleteRole1(String name);

  public native void saveRole1(String name, byte[] data);

  public native void renameRole1(String name, String newName);

  public native void registerListener();

  public native void unregisterListener();

  public native boolean isAdmin();

  public native boolean isSimpleMode();

  public native void setAdvancedMode();

  public native byte[] createRole1(String name);

  public native byte[] createUser1(String name);

  public native byte[] createFieldDefinition1(GUID id, String name, int type);

  public native byte[] getUsersFieldValuesPack(GUID[] fields);

  public native JPack getAvailableProductListData();

  public native JPack createOpenCatalogClientGroup1(String name);

  public native void renameOpenCatalogClientGroup1(String name, String newName);

  public native void saveOpenCatalogClientGroup1(String name, JPack data);

  public native void deleteOpenCatalogClientGroup1(String name);

  public native String[] getOpenCatalogClientGroupNames1();

  public native JPack getOpenCatalogClientGroupData(String name);

  public native JPack duplicateUserN(String name, String newName);

  public native JPack duplicateRoleN(String name, String newName);

  public static native AuthenticationManager getAuthenticationManager2(Server server);

  public void addListener(Listener listener) {
    LISTENERS.add(this, listener, () -> registerListener());
  }

  public void removeListener(Listener listener) {
    LISTENERS.remove(this, listener, () -> unregisterListener());
  }

  private void fireRoleAdded(String name) {
    LISTENERS.tell(this, listener -> listener.roleAdded(name));
  }

  private void fireRoleUpdated(String name) {
    LISTENERS.tell(this, listener -> listener.roleUpdated(name));
  }

  private void fireRoleDeleted(String name) {
    LISTENERS.tell(this, listener -> listener.roleDeleted(name));
  }

  private void fireRoleRenamed(String name, String newName) {
    LISTENERS.tell(this, listener -> listener.roleRenamed(name, newName));
  }

  private void fireUserAdded(String name) {
    LISTENERS.tell(this, listener -> listener.userAdded(name));
  }

  private void fireUserUpdated(String name) {
    LISTENERS.tell(this, listener -> listener.userUpdated(name));
  }

  private void fireUserDeleted(String name) {
    LISTENERS.tell(this, listener -> listener.userDeleted(name));
  }

  private void fireFieldAdded(GUID id) {
    LISTENERS.tell(this, listener -> listener.fieldAdded(id));
  }

  private void fireFieldUpdated(GUID id) {
    LISTENERS.tell(this, listener -> listener.fieldUpdated(id));
  }

  private void fireFieldDeleted(GUID id) {
    LISTENERS.tell(this, listener -> listener.fieldDeleted(id));
  }
}
