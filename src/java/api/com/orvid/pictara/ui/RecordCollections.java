package com.orvid.pictara.ui;

import com.orvid.pictara.NativeObject;

/** The open collection windows. */
public final class RecordCollections extends NativeObject {
  private RecordCollections(int peer) {
    super(peer);
  }

  @Override
  public native void finalizeNative();

  public native int countRecordCollections();

  public native RecordCollection getRecordCollection(int index);

  public native boolean isEqual(RecordCollections other);

  @Override
  public native int hashCode();

  public native Object getParent();

  @Override
  public boolean equals(Object other) {
    return this == other || other instanceof RecordCollections that && isEqual(that);
  }
}
