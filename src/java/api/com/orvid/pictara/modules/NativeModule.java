package com.orvid.pictara.modules;

import com.orvid.pictara.Asset;
import com.orvid.pictara.AssetReferencePart;
import com.orvid.pictara.GUID;
import com.orvid.pictara.NativeObject;
import com.orvid.pictara.Pack;
import com.orvid.pictara.PictaraSession;
import com.orvid.pictara.Record;
import com.orvid.pictara.utils.JPack;

/** A module of the program, such as a filter for a file format. */
public final class NativeModule extends NativeObject {
  private NativeModule(int peer) {
    super(peer);
  }

  @Override
  public native void finalizeNative();

  public native PictaraSession getPictaraSession();

  public native GUID getGUID();

  public native String getName(int languageID);

  public native boolean supportsType(int type);

  public native void showAboutDialog();

  public native boolean hasPreferencesDialog();

  public native Pack showPreferencesDialog(Pack pack);

  public native boolean hasFormatPreferencesDialog(Pack formats, int index);

  public native Pack showFormatPreferencesDialog(Pack formats, int index);

  public native boolean canBrowseForAsset(boolean withoutFiles, boolean withoutFolders);

  public native Asset browseForAsset(boolean withoutFiles, boolean withoutFolders, String title);

  public native byte[] createAssetReferenceData(Asset asset);

  public native boolean hasParametersDialog();

  public native JPack showParametersDialog(JPack data);

  public native Asset resolveAssetReferenceData(byte[] data, boolean transfer, Asset container);

  public native boolean isMetadataAsset(Asset asset);

  public native Asset getMetadataAsset(Asset asset);

  public native Asset browseForAsset2(boolean withoutFiles, boolean withoutFolders, String title, String prompt);

  public native boolean isValidExclusiveAssetReference1(AssetReferencePart assetReferencePart);

  public native boolean isValidExclusiveAssetReferenceForCatalog1(AssetReferencePart part, String catalogName);

  public native String getStreamingServerURL1(Record record, String server, int port, String format, int quality);
}
