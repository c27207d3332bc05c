package com.orvid.pictara;

/** Reads the data of an asset. */
public final class InputDataStream extends NativeObject {
  private InputDataStream(int peer) {
    super(peer);
  }

  @Override
  public native void finalizeNative();

  public native PictaraSession getPictaraSession();

  public native int read();

  public native int read2(byte[] data, int offset, int length);

  public native long skip(long distance);

  public native int available();

  public native void close();

  public native long getSize();

  public native long getPos();

  public native void setPos(long pos);

  public native void movePos(long distance);
}
