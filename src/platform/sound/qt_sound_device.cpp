#include <QAudioSink>
#include <QAudioSource>
#include <QBuffer>
#include <QMediaDevices>
#include <memory>

#include "platform/gui/application.h"
#include "platform/sound/sound_device.h"

namespace {

QAudioFormat toQt(const sound::Format& format) {
  QAudioFormat result;
  result.setSampleRate(format.samplesPerSecond);
  result.setChannelCount(format.channels);
  result.setSampleFormat(format.bytesPerSample == 1 ? QAudioFormat::UInt8 : QAudioFormat::Int16);
  return result;
}

class QtSoundStream final : public sound::Stream {
 public:
  QtSoundStream(const QAudioDevice& speaker, const QAudioFormat& format) : sink_(speaker, format) {
    sink_.setBufferSize(format.bytesForDuration(kBufferedMicroseconds));
    output_ = sink_.start();
  }

  bool isOpen() const { return output_ && sink_.state() != QAudio::StoppedState; }

  size_t room() const override { return isOpen() ? std::max<qsizetype>(sink_.bytesFree(), 0) : 0; }
  size_t backlog() const override { return std::max<qsizetype>(sink_.bufferSize() - sink_.bytesFree(), 0); }
  void write(std::span<const uint8_t> samples) override {
    if (isOpen()) output_->write(reinterpret_cast<const char*>(samples.data()), std::ssize(samples));
  }
  void setVolume(double volume) override { sink_.setVolume(volume); }

 private:
  static constexpr qint64 kBufferedMicroseconds = 250'000;

  QAudioSink sink_;
  QIODevice* output_ = nullptr;
};

class QtSoundDevice final : public sound::Device {
 public:
  std::unique_ptr<sound::Stream> openStream(const sound::Format& format) override {
    const QAudioDevice speaker = QMediaDevices::defaultAudioOutput();
    if (speaker.isNull()) return nullptr;
    auto stream = std::make_unique<QtSoundStream>(speaker, toQt(format));
    return stream->isOpen() ? std::move(stream) : nullptr;
  }

  bool startPlaying(const sound::Format& format, std::span<const uint8_t> samples) override {
    stopPlaying();
    const QAudioDevice speaker = QMediaDevices::defaultAudioOutput();
    if (speaker.isNull()) return false;
    played_.setData(reinterpret_cast<const char*>(samples.data()), static_cast<int>(samples.size()));
    played_.open(QIODevice::ReadOnly);
    sink_ = std::make_unique<QAudioSink>(speaker, toQt(format));
    sink_->start(&played_);
    return sink_->state() != QAudio::StoppedState;
  }

  bool isPlaying() override {
    return sink_ && sink_->state() != QAudio::StoppedState &&
           (sink_->state() == QAudio::ActiveState || !played_.atEnd());
  }

  void stopPlaying() override {
    sink_.reset();
    played_.close();
  }

  bool startRecording(const sound::Format& format, size_t limit) override {
    stopRecording();
    const QAudioDevice microphone = QMediaDevices::defaultAudioInput();
    if (microphone.isNull()) return false;
    limit_ = limit;
    source_ = std::make_unique<QAudioSource>(microphone, toQt(format));
    input_ = source_->start();
    if (input_) QObject::connect(input_, &QIODevice::readyRead, source_.get(), [this] { takeInput(); });
    return isRecording();
  }

  bool isRecording() override {
    return input_ && source_->state() != QAudio::StoppedState && recorded_.size() < limit_;
  }

  std::vector<uint8_t> stopRecording() override {
    if (isRecording()) takeInput();
    if (source_ && source_->error() != QAudio::NoError && source_->error() != QAudio::UnderrunError) recorded_.clear();
    input_ = nullptr;
    // Qt handles events while it destroys a source. Those of one that still runs would read from a closed stream.
    if (source_) source_->stop();
    source_.reset();
    return std::exchange(recorded_, {});
  }

 private:
  void takeInput() {
    if (!input_) return;
    const QByteArray bytes = input_->readAll().left(static_cast<qsizetype>(limit_ - recorded_.size()));
    recorded_.insert(recorded_.end(), bytes.begin(), bytes.end());
  }

  QBuffer played_;
  std::unique_ptr<QAudioSink> sink_;
  std::unique_ptr<QAudioSource> source_;
  QIODevice* input_ = nullptr;
  std::vector<uint8_t> recorded_;
  size_t limit_ = 0;
};

}  // namespace

sound::Device* folionixSoundDevice() {
  gui::ensureApplication();
  // Never destroyed, as Qt has ended by the time that statics go.
  static auto* const device = new QtSoundDevice;
  return device;
}
