package com.orvid.pictara;

/** A role in a catalog's own list, which grants and refuses nothing. See `UserPermissions`. */
public final class UserPermission extends NativeObject {
  private UserPermission(int peer) {
    super(peer);
  }

  @Override
  public native void finalizeNative();

  public native PictaraSession getPictaraSession();

  public native String getName();

  public native void setName(String name);

  public native boolean getCanDeleteRecords();

  public native void setCanDeleteRecords(boolean canDeleteRecords);

  public native boolean getCanModifyCategories();

  public native void setCanModifyCategories(boolean canModifyCategories);

  public native boolean getCanModifyRecords();

  public native void setCanModifyRecords(boolean canModifyRecords);

  public native boolean getCanTransferAssets();

  public native void setCanTransferAssets(boolean canTransferAssets);

  public native boolean getCanOpenCatalog();

  public native void setCanOpenCatalog(boolean canOpenCatalog);

  public native int getGroupID();

  public native void setGroupID(int groupID);

  public native String getHTMLTemplate();

  public native void setHTMLTemplate(String htmlTemplate);

  public native String getRecordFilter();

  public native void setRecordFilter(String recordFilter);

  public native String getCategoryFilter();

  public native void setCategoryFilter(String categoryFilter);
}
