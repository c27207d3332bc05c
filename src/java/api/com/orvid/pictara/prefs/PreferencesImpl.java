package com.orvid.pictara.prefs;

import com.orvid.pictara.MultiCatalogCollection;
import com.orvid.pictara.Pack;
import com.orvid.pictara.PictaraSession;
import com.orvid.pictara.utils.JPack;
import com.orvid.pictara.utils.Listeners;

/** The preferences and named sets of a session. */
public final class PreferencesImpl {
  public interface Listener {
    /** Told for the paths that a {@link NotifyPrefs} has chosen. */
    void preferencesChanged(PictaraSession session, String path, String key);
  }

  private static final Listeners<Class<?>, Listener> LISTENERS = new Listeners<>();

  private PreferencesImpl() {}

  public static native JPack loadPreferences(PictaraSession session, String path);

  public static native void savePreferences(PictaraSession session, byte[] data, String path);

  public static native void createAssetHandlingSet(PictaraSession session, String name, boolean shared, Pack pack);

  public static native void renameAssetHandlingSet(PictaraSession session, String name, String newName);

  public static native void deleteAssetHandlingSet(PictaraSession session, String name);

  public static native void createRecordViewSet(PictaraSession session, String name, boolean shared, Pack pack);

  public static native void renameRecordViewSet(PictaraSession session, String name, String newName);

  public static native void deleteRecordViewSet(PictaraSession session, String name);

  public static native void createCategoryViewSet(PictaraSession session, String name, boolean shared, Pack pack);

  public static native void renameCategoryViewSet(PictaraSession session, String name, String newName);

  public static native void deleteCategoryViewSet(PictaraSession session, String name);

  public static native JPack createNamedSet(PictaraSession session, int kind, String name, boolean shared, JPack data);

  public static native void renameNamedSet(PictaraSession session, int kind, String name, String newName);

  public static native void deleteNamedSet(PictaraSession session, int kind, String name);

  public static native NotifyPrefs createNotifyPrefs(PictaraSession session);

  public static native void writePreferencesForLocalUser1(PictaraSession session);

  public static native JPack createCollectionSet1(PictaraSession session, String name, boolean shared,
      boolean automatic, MultiCatalogCollection collection);

  public static void addListener(Listener listener) {
    LISTENERS.add(PreferencesImpl.class, listener);
  }

  public static void removeListener(Listener listener) {
    LISTENERS.remove(PreferencesImpl.class, listener);
  }

  private static void preferencesChanged(PictaraSession session, String path, String key) {
    LISTENERS.tell(PreferencesImpl.class, listener -> listener.preferencesChanged(session, path, key));
  }

}
