package com.orvid.pictara;

/** Writes the data of an asset. */
public final class OutputDataStream extends NativeObject {
  private OutputDataStream(int peer) {
    super(peer);
  }

  @Override
  public native void finalizeNative();

  public native PictaraSession getPictaraSession();

  public native void write(int value);

  public native void write2(byte[] data, int offset, int length);

  public native void flush();

  public native void close();

  public native long getSize();

  public native long getPos();

  public native void setPos(long pos);

  public native void movePos(long distance);
}
