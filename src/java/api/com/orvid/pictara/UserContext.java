package com.orvid.pictara;

/** What a user may do. */
public final class UserContext extends NativeObject {
  private UserContext(int peer) {
    super(peer);
  }

  @Override
  public native void finalizeNative();

  public native PictaraSession getPictaraSession();

  public native String getLoginName();

  public native Object getFieldValue(GUID field, int languageID);

  public native GUID findFieldByName(String name);

  public native String getFieldName(GUID field, int languageID);

  public native int getFieldType(GUID id);

  public native boolean hasPermission(String permission, Catalog catalog);

  public native int countConversions(Catalog catalog);

  public native String getIndConversionName(int index, Catalog catalog);

  public native String getIndConversionModule(int index, Catalog catalog);

  public native String getIndConversionParameter(int index, Catalog catalog);

  public native boolean isGuestN();

  public native String[] getPermissionsN(Catalog catalog);

  public native String[] getServerPermissionsN();

  public native String[] getRecordViewSetNames1(Catalog catalog);

  public native String[] getCategoryViewSetNames1(Catalog catalog);

  public native String[] getAssetHandlingSetNames1(Catalog catalog);

  public native String[] getAssetActionNames1(Catalog catalog);

  public native String[] getRecordQueryNames1(Catalog catalog);

  public native String[] getCategoryQueryNames1(Catalog catalog);

  public native String[] getMetadataTemplateNames1(Catalog catalog);

  public native String[] getPrintSetNames1(Catalog catalog);

  public native String[] getPermissionTemplateNames1(Catalog catalog);

  public native boolean hasRecordPermission1(String permission, Record record);

  public native boolean hasCategoryPermission1(String permission, Category category);

  public native String getUniqueUserID1();

  public native String[] getRecordFilterNames1(Catalog catalog);
}
